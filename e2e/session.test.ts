/*
 * Follows a session through its renewal, its end and the time without a network, as the person at
 * the page sees it. The tests change the sessions and people of the practice server directly, then
 * watch what the app shows and which requests reach the server. Time in the page is driven by a
 * clock of its own, while the server keeps real time. Counts of requests rest on a log that is
 * emptied before each test, so a test that needs a later starting point empties it again.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { hashOf } from '../server/account/secrets.ts';
import { resetPassword } from '../server/account/verbs.fixture.ts';
import { messagesOf } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { composer, openConversation, write } from './chatting.ts';
import { fastClock, minutes } from './fastClock.ts';
import { appIsKept, arriveAt, eventually, fill, press, sees, signIn } from './steps.ts';
import { secretsKeptBy } from './storedBy.ts';
import { keepsTheApp, practice } from './support.ts';

const here = practice({ voice: false });

// The log is emptied in place, since the server goes on writing to the same array.
beforeEach(() => {
  here.server.requests.length = 0;
});

const renewals = () => here.server.requestsTo('/session/refresh').length;

/** How many requests came with the session that was opened last. */
function usesOfTheNewest(): number {
  const { requests, organisation } = here.server;
  // The server keeps a hash of the token and not the token, so what the requests carried has to be
  // hashed before the two can be compared. Seven characters are cut off for the word before it:
  // "Bearer abc" leaves "abc".
  const hash = organisation.sessions.at(-1)?.accessTokenHash;
  return requests.filter(({ headers }) => hashOf(headers.authorization?.slice(7) ?? '') === hash).length;
}

async function comeIn(page: Page): Promise<void> {
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await sees(page, 'All stations');
}

/** As after a night: every session of the server is over, and can be renewed. */
function endSessions(): void {
  for (const session of here.server.organisation.sessions) session.expiresAt = new Date();
}

it('is renewed shortly before its end', async () => {
  const page = await here.newWindow();
  // The clock must be in place before the app loads, or its timers would run on real time and not
  // be moved forward.
  await page.clock.install();
  await comeIn(page);
  // The server's own clock stands still meanwhile.
  here.server.organisation.sessionMinutes = 180;
  // At 45 minutes nothing has been renewed yet. The next step leads to 53 minutes, by which time
  // the renewal is due. The new session was made after the length became 180 minutes, so 30
  // minutes more bring no second one.
  await page.clock.fastForward('45:00');
  await sees(page, 'All stations');
  expect(renewals()).toBe(0);
  // A page that goes before the answer has come asks again.
  const answer = page.waitForResponse(/session\/refresh/);
  await page.clock.fastForward('08:00');
  await answer;
  await page.clock.fastForward('30:00');
  // A request with the newest token shows that the app has taken the new session into use, before
  // the reload has to find it in storage.
  await eventually(usesOfTheNewest).toBeGreaterThan(0);
  await page.reload();
  await sees(page, 'All stations');
  expect(renewals()).toBe(1);
});

it('is renewed once after its end, however many requests find that out together', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await comeIn(page);
  endSessions();
  // Coming in made requests as well, and the counts below are about the reload alone.
  server.requests.length = 0;
  // The resolver is handed out through a variable, which needs a first value because the compiler
  // does not see that the promise sets it at once.
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Holding back the renewal gives other requests the time to find the session over while it is
  // still under way. Without this the first could be done before the second began.
  server.disturb('/session/refresh', { after: held });
  await page.reload();
  await eventually(() => server.requestsTo('/config').length).toBe(1);
  await eventually(renewals).toBe(1);
  answer();
  // At least two requests went on with the renewed session, and still there was one renewal: the
  // others waited for it instead of asking for their own.
  await eventually(usesOfTheNewest).toBeGreaterThanOrEqual(2);
  expect(renewals()).toBe(1);
});

it('ends when the server says so, and the person hears why', async () => {
  const { organisation } = here.server;
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'mei');
  await sees(page, 'All stations');
  resetPassword(organisation, personCalled(organisation, 'mei'), 'greymountain');
  await page.reload();
  await sees(page, 'You have a new password');
  // The secrets have to be gone before the next sign-in, which would put new ones in their place.
  expect(await secretsKeptBy(page)).toEqual([]);
  await signIn(page, 'mei', 'greymountain');
  await sees(page, 'All stations');
});

it('leads whoever is on another branch now to the sign-in, with the reason', async () => {
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'leila');
  await sees(page, 'All stations');
  // The change is made on the server alone and the page is not reloaded, so the app has to learn
  // of it while it is open.
  personCalled(here.server.organisation, 'leila').panelCode = 'LAKESIDE';
  await sees(
    page,
    'Your account is not on that branch. Sign in with your own branch code, or ask your admin.',
  );
  await page.getByLabel('Password', { exact: true }).waitFor();
});

it('waits for somebody who needs a new password, with what they were writing', async () => {
  const { organisation, origin } = here.server;
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  await signIn(page, 'jonas');
  await openConversation(page, 'Team chat');
  await page.context().setOffline(true);
  await write(page, 'Two pallets at gate 4');
  await sees(page, 'No connection. This will be sent when there is one.');
  // This text is typed and not sent. It has to survive as a draft, next to the message that waits
  // for the network.
  await composer(page).fill('And a third');
  // Set while the page is offline, so the app hears of it when it comes back, before the waiting
  // message can go out.
  personCalled(organisation, 'jonas').mustChangePassword = true;
  await page.context().setOffline(false);
  await page.waitForURL('**/change_password');
  await page.getByRole('button', { name: 'Save password' }).waitFor();

  await page.goto(origin);
  await sees(page, 'You need a new password');
  await signIn(page, 'jonas');
  await fill(page, { 'New password': 'bluemountain', 'The new password again': 'bluemountain' });
  await press(page, 'Save password');
  await sees(page, 'Sign in with your new password.');
  await signIn(page, 'jonas', 'bluemountain');
  // The message goes out after the sign-in with the new password, without being written again.
  await eventually(() => messagesOf(here.server, 'jonas', 'team').at(-1)?.body).toBe('Two pallets at gate 4');
  await openConversation(page, 'Team chat');
  expect(await composer(page).inputValue()).toBe('And a third');
});

it('lasts while there is no network, and the app opens all the same', async () => {
  const page = await here.newWindow(keepsTheApp);
  await comeIn(page);
  endSessions();
  // The app must be stored on the device before the network goes, or there would be nothing to
  // open from.
  await appIsKept(page);
  await page.context().setOffline(true);
  await page.goto(here.server.origin);
  await sees(page, 'All stations');
  await sees(page, 'There is no connection.');
  await page.context().setOffline(false);
  await page.reload();
  await sees(page, 'All stations');
  // No renewal can reach the server while offline, so the single one belongs to the time after the
  // network came back.
  expect(renewals()).toBe(1);
});

it('outlasts a server that is being replaced, and ends where the device has yet to be let in, which the sign-in says', async () => {
  const { server } = here;
  // Set before the sign-in, because a session gets its length when it is made.
  server.organisation.sessionMinutes = 3;
  const page = await here.newWindow();
  await page.clock.install();
  await comeIn(page);
  const pass = await fastClock(page);
  const refuseToRenew = (status: number, code: string) => {
    const refusal = { status, body: { ok: false, error: { code } }, times: Number.POSITIVE_INFINITY };
    // The refusal lasts until it is lifted. The hook lifts it too, so that a test that fails
    // halfway leaves no refusal behind.
    const goOn = server.disturb('/session/refresh', refusal);
    onTestFinished(goOn);
    return goOn;
  };
  const isReplaced = refuseToRenew(404, 'not_found');
  // Eleven minutes are far past the three that the session lasts. A renewal answered with 404 must
  // still not sign the person out.
  await pass(11 * minutes);
  isReplaced();
  await pass(minutes / 2);
  await sees(page, 'All stations');

  // This refusal speaks about the device and not about a missing address, so here the session does
  // end, and the sign-in gives the reason.
  refuseToRenew(423, 'device_pending');
  await pass(6 * minutes);
  await sees(page, 'This device is waiting for approval. Ask your manager to approve it.');
  await page.getByLabel('Password', { exact: true }).waitFor();
});
