/*
 * Takes people and servers through the sign-in, both where it succeeds and where it is refused,
 * and compares the words that the person reads. The first group is about accounts: passwords,
 * remembered devices, a broken connection and a forced change of password. The second is about the
 * server, whose details have to pass a check before a password can be sent to it. Both groups work
 * on one practice server, so changes to its manifest are taken back after each case.
 */
import { describe, expect, it } from 'vitest';
import type { ManifestChanges } from '../server/organisation/manifest.ts';
import { arriveAt, chooseServer, fill, isIn, press, sees, signIn, signOut } from './steps.ts';
import { secretsKeptBy } from './storedBy.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

describe('somebody with an account', () => {
  it('comes in by password, is still in after a reload, and leaves no secret when signing out', async () => {
    const page = await here.newWindow();
    await arriveAt(page, here.server);
    await signIn(page, 'amara');
    await isIn(page, 'Amara Okafor');
    await page.reload();
    await isIn(page, 'Amara Okafor');
    await page.goto(here.server.origin);
    await isIn(page, 'Amara Okafor');

    await signOut(page);
    await page.getByLabel('Password', { exact: true }).waitFor();
    // Signing out has to end the session on the server, and not just forget it on the device.
    expect(here.server.organisation.sessions).toEqual([]);
    expect(await secretsKeptBy(page)).toEqual([]);
    await page.reload();
    await page.getByLabel('Password', { exact: true }).waitFor();
  });

  it('types no password where the device remembers it', async () => {
    const page = await here.newWindow();
    await arriveAt(page, here.server);
    // Ticked before the sign-in, since that is when the password is there to be remembered.
    await page.getByRole('checkbox', { name: 'Remember me on this device' }).check();
    await signIn(page, 'amara');
    await signOut(page);
    // The button is pressed directly, because the usual helper would type the password and prove
    // nothing.
    await press(page, 'Sign in');
    await isIn(page, 'Amara Okafor');
  });

  it('is told when the connection breaks before their page is there, and goes on when it is back', async () => {
    const page = await here.newWindow();
    await arriveAt(page, here.server);
    // The form has to be there first, so that what fails below is the script for the page after it
    // and not the sign-in itself.
    await page.getByLabel('Password', { exact: true }).waitFor();
    const script = /\/assets\/signedIn-.*\.js$/;
    await page.route(script, (route) => route.abort());
    await signIn(page, 'amara');
    await sees(page, 'This page could not be loaded');
    // Nothing is pressed or reloaded after this: the app has to try again by itself.
    await page.unroute(script);
    await isIn(page, 'Amara Okafor');
  });

  it('is told why they do not get in', async () => {
    const page = await here.newWindow();
    await arriveAt(page, here.server);
    // A wrong password and an unknown name get the same words, so the answer does not tell which
    // accounts exist. The other three have the right password and are refused for another reason.
    const refusals: [who: string, password: string, words: string][] = [
      ['amara', 'cloudyskies', 'Wrong email or password'],
      ['nobody', 'clearskies', 'Wrong email or password'],
      ['oskar', 'clearskies', 'This device was not let in'],
      ['elena', 'clearskies', 'Your account is switched off'],
      ['yuki', 'clearskies', 'This phone is waiting for approval'],
    ];
    for (const [who, password, words] of refusals) {
      await signIn(page, who, password);
      await sees(page, words);
    }
    await press(page, 'Use a different account');
    await signIn(page, 'amara');
    await isIn(page, 'Amara Okafor');
  });

  it('chooses a password of their own where the server asks for it', async () => {
    const page = await here.newWindow();
    await arriveAt(page, here.server);
    await signIn(page, 'samuel', 'firstmorning');
    await sees(page, 'Choose your own password');
    // Going straight to another address must not lead around the choice of a password.
    await page.goto(`${here.server.origin}/ptt`);
    await sees(page, 'Choose your own password');
    // One argument repeats itself in the second field. Two are given where the fields are meant to
    // differ.
    const choose = async (first: string, second = first) => {
      await fill(page, { 'New password': first, 'The new password again': second });
      await press(page, 'Save password');
    };
    await choose('bluemountain', 'bluemountains');
    await sees(page, 'The two passwords are not the same.');
    await choose('firstmorning');
    await sees(page, 'Choose a password you have not used here.');
    await choose('bluemountain');
    await sees(page, 'Sign in with your new password.');
    // The change of password ends in a new sign-in, so no secret may remain. The name does, and
    // saves typing it again.
    expect(await secretsKeptBy(page)).toEqual([]);
    expect(await page.getByLabel('Email', { exact: true }).inputValue()).toBe('samuel');
    await signIn(page, 'samuel', 'bluemountain');
    await isIn(page, 'Samuel Osei');
  });
});

describe('a server', () => {
  it('has to prove itself before anybody can sign in to it', async () => {
    const { server } = here;
    const page = await here.newWindow();
    await page.goto(server.origin);
    // Emptied here so that the last check of this test counts sign-ins from this point on.
    server.requests.length = 0;
    // A day is 24 × 60 × 60 × 1000 = 86,400,000 milliseconds, wide enough that a small difference
    // between clocks does not matter.
    const yesterday = new Date(Date.now() - 86_400_000).toISOString();
    const tomorrow = new Date(Date.now() + 86_400_000).toISOString();
    const faults: [ManifestChanges, words: string][] = [
      [{ signature: { value: 'A'.repeat(86) } }, 'could not confirm that server is genuine'],
      [{ signature: { key_id: 'somebody-else' } }, 'could not confirm that server is genuine'],
      [{ expires_at: yesterday }, "That server's details have run out"],
      [{ not_before: tomorrow }, 'That server is not open yet'],
      [{ revoked: true }, 'That server is no longer in use'],
      [
        { customer_domain: 'other.example', allowed_domains: ['other.example'] },
        'does not belong to this server',
      ],
      [{ api_base_url: 'https://other.example/api' }, "That server's details are incomplete"],
    ];
    for (const [changes, words] of faults) {
      Object.assign(server.manifest, changes);
      await chooseServer(page, server.origin);
      await sees(page, words);
      // The changed fields are removed again, or the next case would fail for the reason of the
      // one before.
      for (const field of Object.keys(changes)) delete server.manifest[field];
    }
    await chooseServer(page, 'nowhere.corvane.localhost:1');
    await sees(page, 'Could not reach that server');
    await chooseServer(page, 'NOWHERE');
    await sees(page, 'That panel code was not found');
    // Through all these refusals not one sign-in may have reached the server.
    expect(server.requestsTo('/auth/login')).toEqual([]);
  });

  it('can be checked as soon as the code for it has come, however often that got lost', async () => {
    const page = await here.newWindow();
    // The first two requests for the code are broken off and the third goes through. The two
    // rounds below use these up, and the attempt after them has to fetch the code again without a
    // reload, instead of holding on to the earlier failure.
    await page.route(/CustomerBootstrapTrustVerifier/, (route) => route.abort(), { times: 2 });
    await page.goto(here.server.origin);
    for (const _ of [1, 2]) {
      await chooseServer(page, here.server.origin);
      await sees(page, 'Could not reach that server');
    }
    await chooseServer(page, 'LAKESIDE');
    await signIn(page, 'sofia');
    await isIn(page, 'Sofia Rossi');
  });
});
