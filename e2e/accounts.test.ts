/*
 * Drives browser pages against two practice servers, `here.server` and a second one called
 * harbour, to see how one page handles several accounts. The tests sign in by the shared steps and
 * then look at three things: what the page shows, what it has stored, and what the servers logged
 * and hold as sessions. `isAlone` judges the page's side, `keptApart` the servers' side. The
 * request logs are emptied before each test, while harbour runs on through all of them, so a
 * change made to it lasts until something undoes it.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { hashOf } from '../server/account/secrets.ts';
import { sample } from '../server/chat/media/samples.ts';
import { practiceMaker } from '../server/maker/maker.ts';
import { personCalled } from '../server/organisation/people.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { buildSettings } from '../src/network/buildSettings.ts';
import { sendPictures } from './attaching.ts';
import { leaveConversation, openConversation, touchPhone } from './chatting.ts';
import {
  arriveAt,
  channelsOf,
  chooseServer,
  eventually,
  fill,
  isIn,
  openAccount,
  press,
  sees,
  signIn,
  signOut,
} from './steps.ts';
import { secretsKeptBy, storedBy } from './storedBy.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });
let harbour: PracticeServer;

beforeAll(async () => {
  harbour = await PracticeServer.start({ port: 0, name: 'harbour.corvane.localhost', voice: false });
});
// `harbour` is still undefined if its start failed; the `?.` keeps a second error from covering
// that one.
afterAll(() => harbour?.stop());
beforeEach(() => {
  // Emptying the arrays in place keeps other references to them valid. `keptApart` then judges
  // only tokens sent during the current test.
  for (const { requests } of [here.server, harbour]) requests.length = 0;
});

/** Everybody has a channel that the others don't, and words that are theirs alone. */
const people = {
  'Amara Okafor': { channel: 'Valley team', bio: 'Ask me about avalanches.' },
  'Mei Chen': { channel: 'Medics', bio: 'Have you slept?' },
  'Henrik Aalto': { channel: 'Quayside', bio: 'Ships first.' },
};

/**
 * Somebody has to be signed in already. Waiting for the way back means that the caller's next step
 * meets the form for the new account, not the page before it.
 */
const addAccount = async (page: Page) => {
  await openAccount(page);
  await press(page, 'Add account');
  await page.getByRole('button', { name: /^Back to / }).waitFor();
};

/** On the page and in the keys that everybody reads, there is this person and nobody else. */
async function isAlone(page: Page, name: keyof typeof people): Promise<void> {
  await isIn(page, name);
  let channels: string[] = [];
  // The last list read is kept outside the callback, so the checks for other people's channels
  // below judge the same list in which this person's own channel was found.
  await eventually(async () => {
    channels = await channelsOf(page);
    return channels;
  }).toContain(people[name].channel);
  const others = Object.entries(people).filter(([other]) => other !== name);
  // Keys such as `plain/a::b`, and those that name `account_profiles`, are left out: other
  // accounts may appear under them without failing the check.
  const stored = Object.entries(await storedBy(page)).filter(
    ([key]) => key.startsWith('plain/') && !/::|account_profiles/.test(key),
  );
  // This also proves that the filter left something to search. With nothing in `stored`, the
  // checks for the others would pass without saying anything.
  expect(stored.flat().join()).toContain(people[name].bio);
  for (const [other, { channel, bio }] of others) {
    expect(channels).not.toContain(channel);
    // One of the three words in a value is enough to fail. Comparing the entries themselves with
    // an empty list makes the failure print the key and the value.
    expect(
      stored.filter(([, value]) => [other, channel, bio].some((words) => value.includes(words))),
    ).toEqual([]);
  }
}

/** No server ever saw a session that it had not opened itself. */
function keptApart(): void {
  for (const { requests, organisation } of [here.server, harbour]) {
    const own = organisation.sessions.map(({ accessTokenHash }) => accessTokenHash);
    // A request without the header gives an empty list, which `flatMap` drops, so requests from
    // before a sign-in don't count.
    const sent = requests.flatMap(({ headers }) => headers.authorization?.replace('Bearer ', '') ?? []);
    // What was sent must be a part of `own`, which may hold more. Call this before anybody signs
    // out: their session leaves the list, but their requests stay in the log and would fail here.
    expect(own).toEqual(expect.arrayContaining([...new Set(sent.map(hashOf))]));
  }
}

it('keeps three accounts on two servers apart, and switches between them', async () => {
  const bioOf = (server: PracticeServer, who: string, name: keyof typeof people) => {
    personCalled(server.organisation, who).bio = people[name].bio;
  };
  // The bios have to be there before the page signs in, since `isAlone` looks for them in what it
  // stored.
  bioOf(here.server, 'amara', 'Amara Okafor');
  bioOf(here.server, 'mei', 'Mei Chen');
  bioOf(harbour, 'henrik', 'Henrik Aalto');

  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isAlone(page, 'Amara Okafor');
  await addAccount(page);
  await signIn(page, 'mei');
  await isAlone(page, 'Mei Chen');
  await addAccount(page);
  // Without this step the new account goes to the server of the one before, as it did for Mei.
  await press(page, 'Change');
  await chooseServer(page, harbour.origin);
  await signIn(page, 'henrik');
  await isAlone(page, 'Henrik Aalto');

  // Henrik is signed in at the start, so the four steps go from harbour to here, back to harbour,
  // to here again, and at last from Mei to Amara on one and the same server.
  for (const name of ['Amara Okafor', 'Henrik Aalto', 'Mei Chen', 'Amara Okafor'] as const) {
    await openAccount(page);
    // The `^` keeps this from matching `Remove account: Henrik Aalto`, which holds the same name
    // further on.
    await press(page, new RegExp(`^${name}`));
    await isAlone(page, name);
  }
  // Which account is in use has to outlive the page. Amara was entered last, so she must be the
  // one who is back.
  await page.reload();
  await isAlone(page, 'Amara Okafor');
  keptApart();

  // Whoever leaves makes room for the next.
  await openAccount(page);
  await press(page, 'Remove account: Henrik Aalto');
  await press(page, 'Remove');
  // The page is with Amara on the other server, yet removing Henrik must end his session at
  // harbour too.
  await eventually(() => harbour.organisation.sessions).toEqual([]);
  // With another account left, signing out leads into that one. Only the second time is nobody
  // left, and the password field appears.
  await signOut(page);
  await isAlone(page, 'Mei Chen');
  await signOut(page);
  await page.getByLabel('Password', { exact: true }).waitFor();
  expect(here.server.organisation.sessions).toEqual([]);
  expect(await secretsKeptBy(page)).toEqual([]);
});

it('is back with the first account when no second one is added after all', async () => {
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');

  // Each round starts and ends with Amara, so the ways of giving up can follow one another. The
  // refused sign-in comes first, so that the page has already turned to harbour when it has to
  // find its way back.
  const giveUpHalfWay = async (giveUp: () => Promise<unknown>) => {
    await addAccount(page);
    await press(page, 'Change');
    await chooseServer(page, harbour.origin);
    await signIn(page, 'henrik', 'wrongskies');
    await sees(page, 'Wrong email or password');
    await giveUp();
    await isIn(page, 'Amara Okafor');
    expect(await channelsOf(page)).toContain('All stations');
  };
  await giveUpHalfWay(() => press(page, 'Back to Amara Okafor'));
  await giveUpHalfWay(() => page.goBack());
  // A reload alone doesn't give up: the way back has to be offered again afterwards.
  await giveUpHalfWay(async () => {
    await page.reload();
    await press(page, 'Back to Amara Okafor');
  });
  // Harbour refused all three sign-ins, so a token of Amara's among its requests would show here.
  keptApart();

  await addAccount(page);
  // This password is accepted but has to be replaced before Samuel is in, so the way back takes
  // two steps: to the sign-in, then to Amara.
  await signIn(page, 'samuel', 'firstmorning');
  await sees(page, 'Choose your own password');
  await press(page, 'Back to sign-in');
  await press(page, 'Back to Amara Okafor');
  await isIn(page, 'Amara Okafor');
});

it('tells whoever hands the phone on what may not have arrived, while they look and when they are back', async () => {
  const page = await here.newWindow(touchPhone);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
  const staysBehind = page.getByText('What you were still sending may not have arrived.');
  const pictures = (['ridge.jpg', 'ford.jpg', 'hut.jpg'] as const).map((name) => ({
    name,
    mimeType: 'image/jpeg',
    buffer: sample(name),
  }));
  // Comes back with the notice on screen and the answers to the three pictures still held. Calling
  // what it returns lets them go.
  async function sendThreeOnASlowLine() {
    // A promise runs its executor at once, so `answer` is the real `resolve` long before it is
    // returned.
    let answer = () => {};
    const after = new Promise<void>((resolve) => (answer = resolve));
    here.server.disturb('/chat/send', { after, times: pictures.length });
    await openConversation(page, 'Jonas Lindqvist');
    await sendPictures(page, pictures);
    await leaveConversation(page);
    await addAccount(page);
    await staysBehind.waitFor();
    return answer;
  }
  const answer = await sendThreeOnASlowLine();
  answer();
  // Sooner than it would go by itself.
  await staysBehind.waitFor({ state: 'detached', timeout: 4_000 });
  await press(page, 'Back to Amara Okafor');

  // Nobody keeps the returned function this time, so the three answers stay out. That is why
  // Amara's account must speak of 3 pictures when it is entered again.
  await sendThreeOnASlowLine();
  await signIn(page, 'mei');
  await isIn(page, 'Mei Chen');
  await openAccount(page);
  await press(page, /^Amara Okafor/);
  await sees(page, 'This may not have arrived: 3 pictures.');
});

it('goes on with a saved account once its server has proven itself again, and asks a person only where it does not', async () => {
  const page = await here.newWindow();
  await page.clock.install();
  // The manifest runs out after 300 seconds and the page's clock later jumps by 360, so for the
  // page it is then a minute too old, though hardly any real time has passed.
  here.server.manifest.expires_at = new Date(Date.now() + 300_000).toISOString();
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
  await addAccount(page);
  await press(page, 'Change');
  await chooseServer(page, harbour.origin);
  await signIn(page, 'henrik');
  await isIn(page, 'Henrik Aalto');

  await page.clock.fastForward(360_000);
  await openAccount(page);
  await press(page, 'Sign out');
  await sees(page, 'You will need your password to sign in again');
  await press(page, 'Stay signed in');
  await press(page, /^Amara Okafor/);
  await sees(page, 'You stay signed in');
  // The date has to go before `Next` is pressed: with it the page stopped to ask, without it the
  // account opens again and no password is typed.
  delete here.server.manifest.expires_at;
  await press(page, 'Next');
  await isIn(page, 'Amara Okafor');
  keptApart();
});

it('remembers a sign-in with its newest password, until the account is removed', async () => {
  const page = await here.newWindow();
  await page.goto(here.server.origin);
  await chooseServer(page, 'LAKESIDE');
  await page.getByRole('checkbox', { name: 'Remember me on this device' }).check();
  await signIn(page, 'sofia');
  await isIn(page, 'Sofia Rossi');
  await page.goto(`${here.server.origin}/settings/privacy/password`);
  const [current, next] = ['clearskies', 'bluemountain'];
  await fill(page, {
    'The password you use now': current,
    'New password': next,
    'The new password again': next,
  });
  await press(page, 'Save password');
  await isIn(page, 'Sofia Rossi');
  await signOut(page);
  // No password is typed here. The remembered one must be `bluemountain` by now, as `clearskies`
  // stopped being hers when the new one was saved.
  await press(page, 'Sign in');
  await isIn(page, 'Sofia Rossi');

  await addAccount(page);
  await press(page, 'Change');
  await chooseServer(page, here.server.origin);
  await signIn(page, 'amara');
  await isIn(page, 'Amara Okafor');
  await openAccount(page);
  // Her remembered sign-in outlived her signing out, but has to go with the account, even when it
  // is removed from within Amara's. The empty list of secrets at the end depends on it.
  await press(page, 'Remove account: Sofia Rossi');
  await press(page, 'Remove');
  await signOut(page);
  await page.getByLabel('Password', { exact: true }).waitFor();
  expect(await secretsKeptBy(page)).toEqual([]);
});

describe('a server that lets nobody in for now', () => {
  const addressField = (page: Page) => page.getByLabel('Server URL', { exact: true });
  // Fresh values are written over the old ones in the same object, so what one test does to
  // maintenance or updates doesn't reach the next.
  afterEach(() => void Object.assign(harbour.maker, practiceMaker()));

  it('closes itself only', async () => {
    const page = await here.newWindow();
    await arriveAt(page, here.server);
    await signIn(page, 'amara');
    await isIn(page, 'Amara Okafor');
    await addAccount(page);
    await press(page, 'Change');
    await chooseServer(page, harbour.origin);
    await signIn(page, 'henrik');
    await isIn(page, 'Henrik Aalto');

    harbour.maker.maintenance.on = true;
    await page.goto(here.server.origin);
    await sees(page, 'Closed for a moment');
    await press(page, 'Go to another server');
    expect(await addressField(page).inputValue()).toBe('');
    // Going back doesn't get around the closed server: Henrik's account still belongs to it. Only
    // going on as Amara, whose server is open, leads in.
    await press(page, 'Back to Henrik Aalto');
    await sees(page, 'Closed for a moment');
    await press(page, /^Go on as Amara Okafor at /);
    await isIn(page, 'Amara Okafor');
    keptApart();
  });

  it('offers no new version over plain http, and a setup link leads away from it', async () => {
    const { page, host } = await here.newPhone();
    host.device.signer.current = [buildSettings.directSigningDigest];
    await page.goto(here.server.origin);
    await chooseServer(page, harbour.origin);
    await signIn(page, 'henrik');
    await isIn(page, 'Henrik Aalto');

    // Replaces the whole list of downloads by a single file. The page is loaded anew after each
    // call before the result is looked at.
    const download = (url: string) => {
      const downloads = [{ kind: 'file', label: 'App', url } as const];
      Object.assign(harbour.maker.update, { version: '9.9.9', must: true, downloads });
    };
    download('https://builds.example/corvane.apk');
    await page.goto(here.server.origin);
    await page.getByRole('link', { name: 'Direct download' }).waitFor();
    // Only the scheme differs from the address before, so it alone decides that the link is gone.
    download('http://builds.example/corvane.apk');
    await page.reload();
    await sees(page, 'No download links available.');
    expect(await page.getByRole('link').count()).toBe(0);

    await host.links.open('corvane://setup?domain=quay.example');
    await eventually(() => addressField(page).inputValue()).toBe('quay.example');
    await press(page, 'Back to Henrik Aalto');
    await sees(page, 'No download links available.');
    // The link before this one came while the page was open. This one is what the app finds when
    // it starts, hence the new `goto`; its code lands in the same field as a domain does.
    host.links.initial = 'corvane://code/QUAY';
    await page.goto(here.server.origin);
    await eventually(() => addressField(page).inputValue()).toBe('QUAY');
  });
});
