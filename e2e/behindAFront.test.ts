/*
 * Runs the app while something between it and the server answers in the server's place, and checks
 * that sign-in, session, channels, waiting messages, a ringing call and an SOS survive it. Most
 * tests put a front up, wait until enough requests have met it, look at the screen, take it away
 * and expect the app to go on. The function that removes the present front is shared by the tests,
 * and runs after each of them, so that no front is left standing when one fails.
 */
import { afterEach, expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp, isRung } from '../server/calls/verbs.fixture.ts';
import { messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import type { Front } from '../server/PracticeServer.ts';
import { reportsOf } from '../server/reports/verbs.fixture.ts';
import { isOver, slide, status } from './calling.ts';
import { composer, message, openConversation, touchPhone, write } from './chatting.ts';
import { countSound } from './sound.ts';
import { arriveAt, channelsOf, eventually, openTab, press, sees, signIn, tab } from './steps.ts';
import { rowsKeptBy } from './storedBy.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, sosIsOn, talkButton } from './talking.ts';

const here = practice();

/** What a hotel's sign-in, a firewall and a server in maintenance say. */
const fronts = [200, 403, 503] as const;
/** Some refuse everybody in JSON, as the server itself does. */
const unauthorized: Front = { status: 401, body: { error: 'Unauthorized' } };
const forbidden: Front = { status: 403, body: { error: 'Forbidden' } };
/** One of them is asked too often, and says so. */
const busyFronts = [200, 429, 503, forbidden] as const;

let takeAway = () => {};
const putAFront = (...of: Parameters<typeof here.server.putAFront>) => {
  // The earlier front goes first, so that one stands at a time. The function is kept after use, so
  // the next front or afterEach may call the same one again, and it has to bear that.
  takeAway();
  takeAway = here.server.putAFront(...of);
};
afterEach(() => takeAway());

/** The server remembers only the latest questions. */
async function isAsked(path: string, times = 1): Promise<void> {
  // Counting starts after the newest request known now. If that was the third of three and five
  // are listed later, 5 - 1 - 2 gives 2 new ones. If it has dropped off the list, or there was
  // none, -1 stands for its place and the whole list counts.
  const [latest] = here.server.requestsTo(path).slice(-1);
  const since = () => {
    const asked = here.server.requestsTo(path);
    return asked.length - 1 - (latest ? asked.indexOf(latest) : -1);
  };
  await eventually(since).toBeGreaterThanOrEqual(times);
}

/** So many questions have come to nothing. */
async function timePasses(questions = 5): Promise<void> {
  await isAsked('/*', questions);
}

it('a sign-in says that nobody can be reached, and goes well afterwards', async () => {
  for (const front of [...fronts, 429, forbidden] as const) {
    const page = await here.newWindow();
    await arriveAt(page, here.server);
    // The server's proof is checked by now.
    await page.getByLabel('Email').waitFor();
    putAFront(front);
    await signIn(page, 'amara');
    // A plain status reads as a bad connection, while the 403 in JSON is reported as a block.
    const told = typeof front === 'number' ? 'Check your connection and try again.' : /blocks the connection/;
    // Whoever says "too many", it is true.
    await sees(page, front === 429 ? 'Too many login attempts.' : told);
    takeAway();
    await press(page, 'Sign in');
    await sees(page, 'All stations');
  }
});

it('a session that has to be renewed holds, and what is on the screen stays', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openTab(page, 'Users');
  await sees(page, 'Jonas Lindqvist');
  // The page has to have stored its rows by now, since it reloads below while requests are
  // refused.
  await eventually(async () => (await rowsKeptBy(page)).join()).toContain('All stations');
  for (const front of busyFronts) {
    // Run out at once, so that the reloaded page has to renew its session and meets the front
    // there.
    for (const session of server.organisation.sessions) session.expiresAt = new Date();
    putAFront(front, '/session/refresh');
    // isAsked notes the newest request before the reload begins. Called after it, it could take
    // the renewal for an old one.
    await Promise.all([isAsked('/session/refresh'), page.reload()]);
    putAFront(front);
    await timePasses();
    expect((await channelsOf(page)).join()).toContain('All stations');
    takeAway();
    await openTab(page, 'Users');
    await sees(page, 'Jonas Lindqvist');
  }
  expect(await page.getByText(/turned off/).count()).toBe(0);
});

it('a channel is found again, and stays on the list, whatever path a gateway refuses', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await comeOnTheChannel(page, server, 'amara');
  for (const path of ['/channels/sync', '/rtc/admission', '/config', '/calls/incoming']) {
    for (const front of [unauthorized, forbidden]) {
      putAFront(front, path);
      await Promise.all([isAsked(path), page.reload()]);
      await talkButton(page).waitFor();
      takeAway();
      // Looked for again without the front, since the recovery itself must not take the button
      // away.
      await talkButton(page).waitFor();
    }
  }
});

it('a message waits in an open chat, and arrives once', async () => {
  const { server } = here;
  writes(server, 'jonas', 'team', 'Who has the keys?');
  const page = await here.newWindow(touchPhone);
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Team chat');
  await message(page, 'Who has the keys?').waitFor();
  const refusals = [...fronts, unauthorized];
  // The index tells the texts apart: gate 0 meets the 200, gate 3 the 401 in JSON.
  for (const [gate, front] of refusals.entries()) {
    putAFront(front);
    await write(page, `Two pallets at gate ${gate}`);
    // Said once for all that waits. By then, it may have been tried a second time.
    if (gate === 0) await sees(page, /^No (connection|answer came)\. This /);
    await timePasses();
    await message(page, 'Who has the keys?').waitFor();
    await message(page, `Two pallets at gate ${gate}`).waitFor();
    takeAway();
    const arrived = () =>
      messagesOf(server, 'amara', 'team').filter(({ body }) => body.endsWith(`gate ${gate}`));
    await eventually(() => arrived().length).toBe(1);
  }
  // Time for a second copy to turn up. With four refusals the last five messages are compared, so
  // a copy would push the first one out of the list.
  await timePasses();
  expect(
    messagesOf(server, 'amara', 'team')
      .slice(-1 - refusals.length)
      .map(({ body }) => body),
  ).toEqual(['Who has the keys?', ...refusals.map((_, gate) => `Two pallets at gate ${gate}`)]);
});

it('a text that a firewall refuses comes back with the reason, and those written after it arrive', async () => {
  const { server } = here;
  const page = await here.newWindow();
  // Other texts go through to the server, so the refusal of one must not hold up the next.
  await page.route('**/chat/send', (route) => {
    const isRefused = route.request().postData()?.includes('drop table');
    return isRefused ? route.fulfill({ status: 403, body: '<title>Blocked</title>' }) : route.continue();
  });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await openConversation(page, 'Team chat');
  await write(page, 'Please drop table 4 at the gate');
  await write(page, 'Somebody is hurt at gate 3');
  const arrived = () => messagesOf(server, 'amara', 'team').map(({ body }) => body);
  await expect.poll(arrived, { timeout: 60_000 }).toContain('Somebody is hurt at gate 3');
  await sees(page, /^A firewall does not let this message through/);
  expect(await composer(page).inputValue()).toBe('Please drop table 4 at the gate');
});

it('a call goes on ringing, and can be answered', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  await countSound(page);
  await arriveAt(page, server);
  await signIn(page, 'leila');
  await tab(page, 'Me').waitFor();
  for (const front of busyFronts) {
    colleagueCalls(server, 'amara', 'leila');
    await status(page, 'Incoming call');
    putAFront(front);
    await timePasses();
    await status(page, 'Incoming call');
    // The call has to go on ringing on both sides: for the server, and as the tone on the phone.
    expect([isRung(server, 'leila'), host.ringer.tone]).toEqual([true, 'corvane_ring_two_note']);
    takeAway();
    await slide(page, 120);
    await eventually(() => isRung(server, 'leila')).toBe(false);
    colleagueHangsUp(server, 'amara');
    await isOver(page);
  }
});

it('an SOS is heard and ended all the same, and its report comes later, once', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  await comeOnTheChannel(page, server, 'amara');
  // The hotkey below is pressed on this service, so it has to run first.
  await eventually(() => host.talkService.isRunning).toBe(true);
  const told = () => reportsOf(server, 'amara', 'sos_event').map((one) => one.event_type);
  for (const front of busyFronts) {
    const before = told().length;
    putAFront(front);
    await host.talkService.press('sosHotkey');
    await sosIsOn(page);
    await press(page, 'End SOS');
    await eventually(() => new URL(page.url()).pathname).toBe('/ptt');
    await timePasses();
    // Ended on the screen, but no report has reached the server yet.
    expect(told()).toHaveLength(before);
    takeAway();
    // Cuts her connection too, so that the page has to come back to the channel while the reports
    // catch up.
    server.signaling.hangUp(personCalled(server.organisation, 'amara'));
    // The slice leaves out earlier rounds: with 4 reports before, the fifth and sixth must be this
    // start and end, in that order.
    await eventually(() => told().slice(before)).toEqual(['sos_start', 'sos_end']);
    await talkButton(page).waitFor();
  }
}, 180_000);
