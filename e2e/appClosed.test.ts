/*
 * Checks what still reaches a person once the app's page is hidden or gone: calls, messages,
 * invitations and alarms, on a phone whose host the test can steer and, in the last test, in a
 * browser with a service worker. Each test signs in, waits until the watch, a push token or the
 * worker is in place, and then hides or leaves the page. After that it acts on the server as a
 * colleague or as the system, and reads the outcome from the phone's ringer, cards and speech, or
 * from the server itself.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp, isRung } from '../server/calls/verbs.fixture.ts';
import { systemWrites, writes } from '../server/chat/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { onlyBy, pushTokensOf, wakes } from '../server/wake/verbs.fixture.ts';
import { firstLookIsOver, noteWhatIsShown, pressInTheBrowser } from './browserNotifications.ts';
import { clock, status } from './calling.ts';
import { arriveAt, eventually, isIn, signIn, signOut } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { keepsTheApp, practice } from './support.ts';
import { turn } from './visibility.ts';

const here = practice();

/**
 * Leaves only after the latest presence request has said that the app is off the screen. Going
 * sooner could cut that request off, and the server might go on taking the person to be looking at
 * the app.
 */
async function closeTheApp(page: Page): Promise<void> {
  await turn(page, 'hidden');
  // What a page writes as it goes away is on the disk before it is gone.
  await eventually(() => here.server.requestsTo('/presence/here').at(-1)?.body).toMatchObject({
    on_screen: false,
  });
  // A blank page ends the app's scripts but keeps the tab and its context, so openItAgain can come
  // back to the same storage.
  await page.goto('about:blank');
}

async function openItAgain(page: Page): Promise<void> {
  await turn(page, 'visible');
  await page.goto(here.server.origin);
}

it('rings by the watch with a session that has run out, takes Decline and Answer, and stops at sign-out', async () => {
  const { server } = here;
  // One hour ahead, 3,600,000 ms, kept as the exact string so that the test can later see it
  // disappear from what the watch has stored.
  const soon = new Date(Date.now() + 3_600_000).toISOString();
  server.manifest.expires_at = soon;
  const { page, host } = await here.newPhone();
  const titles = () => host.notifications.shown.map(({ title }) => title);
  // Tone and titles are compared together, so a ring without its card, a card without its ring or
  // a second card all fail.
  const rings = () =>
    eventually(() => [host.ringer.tone, titles()]).toEqual(['corvane_ring_two_note', ['Mei Chen']]);
  await arriveAt(page, server);
  await signIn(page, 'jonas');
  await eventually(() => host.unseen.isWatching).toBe(true);
  expect(host.unseen.notice).toMatchObject({ body: "You're online. Calls and messages reach you." });
  await closeTheApp(page);
  // The sessions end and the manifest loses its expiry before the watch is let run, so the watch
  // has to begin with a session that is already out.
  for (const session of server.organisation.sessions) session.expiresAt = new Date();
  delete server.manifest.expires_at;
  await host.unseen.letTheWatchRun();
  // A push opens another one, for a moment.
  const [, watch = page] = page.context().pages();

  colleagueCalls(server, 'mei', 'jonas');
  await rings();
  // Otherwise it would fall silent when the server's proof runs out.
  const proof = async () => (await storedBy(watch))['plain/active_bootstrap_trust_expires_at'];
  await eventually(proof).not.toContain(soon);
  await host.notifications.press('Mei Chen', 'Decline');
  // Read at once, without waiting: when press returns, Decline has to have reached the server,
  // stopped the tone and taken the card away.
  expect([isRung(server, 'jonas'), host.ringer.tone, titles()]).toEqual([false, null, []]);

  colleagueCalls(server, 'mei', 'jonas');
  await rings();
  await host.notifications.press('Mei Chen', 'Answer');
  await openItAgain(page);
  // Seconds from 02 to 09 match, 00 and 01 do not, so the call has to have been running for two
  // seconds and not just have been set up.
  await page
    .getByTestId('call-status')
    .getByText(/^\d\d:0[2-9]/)
    .waitFor();
  // One refresh in all, though both the watch and the reopened page come after the sessions ended:
  // the later one has to use what the earlier one obtained.
  expect([host.ringer.tone, server.requestsTo('/session/refresh').length]).toEqual([null, 1]);
  colleagueHangsUp(server, 'mei');
  await isIn(page, 'Jonas Lindqvist');

  await signOut(page);
  // One page left means that the page opened for the watch has closed as well.
  await eventually(() => [host.unseen.isWatching, page.context().pages().length]).toEqual([false, 1]);
});

it('goes by "Answer" on the lock screen, though the phone took it for a press that the app opened', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  await arriveAt(page, server);
  await signIn(page, 'jonas');
  await eventually(() => host.unseen.isWatching).toBe(true);
  await closeTheApp(page);
  await host.unseen.letTheWatchRun();
  const id = colleagueCalls(server, 'mei', 'jonas');
  await eventually(() => host.notifications.shown.map(({ title }) => title)).toEqual(['Mei Chen']);
  await host.notifications.takeTheFullScreen('Mei Chen');
  // The press is given by kind, call id and action, not through the card as in the test above. The
  // app opens only afterwards, and has to find the answer waiting for it.
  await host.keyguard.pressOnThePanel({ kind: 'call', id, action: 'answer' });
  await openItAgain(page);
  await status(page, clock);
  colleagueHangsUp(server, 'mei');
  await isIn(page, 'Jonas Lindqvist');
});

it('announces each thing once, though push and watch both bring it, and makes up for a lost push', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  // Counts what the host was told to show, not what stands there now, so a card that was replaced
  // or dismissed still counts.
  const shown = (words: string) =>
    host
      .told('corvane/notifications', 'show')
      .filter(({ title, body }) => `${title} ${body}`.includes(words));
  const said = (words: string) => host.speech.said.filter(({ text }) => text.includes(words));
  await arriveAt(page, server);
  await signIn(page, 'priya');
  await eventually(() => pushTokensOf(server, 'priya')).toHaveLength(1);
  await firstLookIsOver(page);
  await closeTheApp(page);

  colleagueCalls(server, 'mei', 'priya');
  await eventually(() => host.ringer.tone).not.toBeNull();
  // The tone is already on when the watch starts, so the watch meets a call that has been
  // announced and must not announce it again.
  await host.unseen.letTheWatchRun();
  colleagueHangsUp(server, 'mei');
  writes(server, 'mei', { to: 'priya' }, 'Bring the long rope');
  const sos = wakes(server, 'priya', {
    kind: 'sos',
    title: 'Amara needs help',
    body: 'On the ridge',
    channel_id: '11',
  });
  systemWrites(server, 'priya', 'Leave the valley', { emergency_alert: { id: 1, status: 'active' } });
  const invitation = asksOnto(server, 'amara', 'priya', '11');
  await eventually(() => shown('Join All stations?')).not.toEqual([]);
  await host.notifications.press('Join All stations?', 'No thanks');
  expect(invitation.status).toBe('declined');
  // An emergency alert is said twice.
  await eventually(() => said('Leave the valley')).toHaveLength(2);
  // Only the app's page and the watch's are left.
  await eventually(() => page.context().pages().length).toBe(2);

  // The empty list stands for the lost push, so the one card has to come from the watch.
  onlyBy(server, [], () => systemWrites(server, 'priya', 'The gate is locked'));
  await eventually(() => shown('The gate is locked')).toHaveLength(1);
  const things = ['Calling you now', 'Missed call from Mei', 'long rope', 'needs help', 'Leave the valley'];
  // Pairs of text and count, such as 'long rope' with 1, so that a failure names the announcement
  // that came twice or not at all.
  expect(things.map((one) => [one, shown(one).length])).toEqual(things.map((one) => [one, 1]));
  const chimes = host
    .told('com.quenlo.corvane/ringer', 'chime')
    .filter(({ tone }) => tone === 'corvane_invite');
  expect([host.ringer.tone, chimes.length, said('Leave the valley').length]).toEqual([null, 1, 2]);
  const stand = () => host.notifications.shown.map(({ title }) => title);
  expect(stand()).toContain('Amara needs help');
  // Nobody presses this card: it has to go because the call for help was taken back on the server.
  sos.takenBack = true;
  await eventually(stand).not.toContain('Amara needs help');
});

it('reads an alarm behind a hundred messages aloud once where notifications are off, and has its card at the next start', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  host.permissions.status.notifications = 'permanentlyDenied';
  const said = () => host.speech.said.filter(({ text }) => text.includes('Leave the hall')).length;
  await arriveAt(page, server);
  await signIn(page, 'mei');
  await firstLookIsOver(page);
  await eventually(() => host.unseen.isWatching).toBe(true);
  await closeTheApp(page);
  // The alarm is written last, after Crate 1 to Crate 100, and without a push, so the watch has to
  // find it by itself among 101 new messages.
  onlyBy(server, [], () => {
    for (let count = 1; count <= 100; count++) writes(server, 'amara', { to: 'mei' }, `Crate ${count}`);
    systemWrites(server, 'mei', 'Leave the hall', { emergency_alert: { id: 3, status: 'active' } });
  });
  await host.unseen.letTheWatchRun();

  // An emergency alert is said twice, and the watch looks every five seconds.
  await eventually(said).toBe(2);
  // Seven seconds cover at least one more look of the watch, so an alarm that it did not remember
  // would be read again and raise the count above two.
  await page.waitForTimeout(7_000);
  await openItAgain(page);
  await page.getByRole('status', { name: 'Leave the hall' }).waitFor();
  expect(said()).toBe(2);
});

it('leaves reading an alert aloud to an app in the pocket', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  const { speech } = host;
  await arriveAt(page, server);
  await signIn(page, 'diego');
  await eventually(() => host.unseen.isWatching).toBe(true);
  // Hidden, but not left as in closeTheApp: the app's page goes on running beside the watch, and
  // only one of the two may speak.
  await turn(page, 'hidden');
  await host.unseen.letTheWatchRun();

  // Speech now lasts until finish is called, which holds the first reading open while the watch
  // looks.
  speech.takesItsTime = true;
  systemWrites(server, 'diego', 'Leave the valley', { emergency_alert: { id: 2, status: 'active' } });
  await eventually(() => speech.said.length).toBe(1);
  // The watch looks every five seconds, and learns of the alert too.
  await page.waitForTimeout(7_000);
  expect([speech.said.length, speech.isSpeaking]).toEqual([1, true]);
  speech.finish();
  await eventually(() => speech.said.length).toBe(2);
  speech.finish();
  await page.waitForTimeout(7_000);
  expect(speech.said.length).toBe(2);
});

it('takes Decline and "No thanks" to the server in a browser that has no window of the app', async () => {
  const { server } = here;
  const page = await here.newWindow({ ...keepsTheApp, permissions: ['microphone', 'notifications'] });
  const shown = await noteWhatIsShown(page);
  await arriveAt(page, server);
  await signIn(page, 'diego');
  await isIn(page, 'Diego Fuentes');
  // The presses below come when no window of the app is left, so the worker has to be ready before
  // the page goes. The empty callback keeps evaluate from handing the registration back to the
  // test.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}));
  await turn(page, 'hidden');
  const invitation = asksOnto(server, 'amara', 'diego', '11');
  colleagueCalls(server, 'mei', 'diego');
  // Compared as sets, because the invitation and the call may be shown in either order.
  await eventually(() => new Set(shown)).toEqual(new Set(['Join All stations?', 'Mei Chen']));
  await page.goto('about:blank');

  await pressInTheBrowser(page, 'Mei Chen', 'decline');
  await pressInTheBrowser(page, 'Join All stations?', 'invite-decline');
  await eventually(() => [isRung(server, 'diego'), invitation.status]).toEqual([false, 'declined']);
});
