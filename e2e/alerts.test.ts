/*
 * Follows events from the practice server to the person they are meant for, on practice phones and
 * once in a browser window without notifications. Fixtures on the server cause the calls, messages
 * and notices, `turn` puts the page in front or in the background, and the host's records tell
 * what the phone did. Nearly every check has two sides: the thing must arrive, and it must not
 * arrive twice. On a phone the push token has to reach the server before anything is sent to the
 * background, so the tests wait for that first.
 */
import { expect, it } from 'vitest';
import { colleagueCalls, colleagueHangsUp } from '../server/calls/verbs.fixture.ts';
import { systemWrites, writes } from '../server/chat/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { operatorSendsNotice, operatorStopsNotice } from '../server/notices/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { onlyBy, pushTokensOf, wakes } from '../server/wake/verbs.fixture.ts';
import { firstLookIsOver } from './browserNotifications.ts';
import { message } from './chatting.ts';
import type { PracticeHost } from './host/PracticeHost.ts';
import { arriveAt, eventually, isIn, openAccount, press, sees, signIn, signOut } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

/** Of each showing, also of one that replaced another, but for an SOS that was shown anew without a sound. */
const postedOn = (host: PracticeHost) =>
  host
    .told('corvane/notifications', 'show')
    .filter(({ alertsOnlyOnce, category }) => !(alertsOnlyOnce && category === 'alarm'))
    .map(({ title }) => title);
/**
 * Callers give each notice a title of its own, as the title is all that `postedOn` keeps. A title
 * found twice then means one notice shown twice.
 */
const notice = (title: string) =>
  wakes(here.server, 'amara', { kind: 'broadcast', title, body: 'At the gate.' });

it('announces each thing once, in front and in the background, and makes up for a lost push', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  const card = (words: string) => page.getByRole('status', { name: words });
  // `posted` grows with all that was ever shown, `shown` holds what is on display now. The first
  // finds repeats, the second finds what was taken away again.
  const posted = () => postedOn(host);
  const shown = () => host.notifications.shown.map(({ title }) => title);
  await comeOnTheChannel(page, server, 'amara');
  await eventually(() => pushTokensOf(server, 'amara')).toContain(host.push.token);

  // In front: cards, and a notification only for an emergency.
  notice('Drill');
  await card('Drill').waitFor();
  // What has only just appeared when the app is put away would be told again.
  await page
    .locator('[data-toasts] > *', { has: card('Drill') })
    .getByLabel('Dismiss')
    .click();
  systemWrites(server, 'amara', 'Leave the valley.', { emergency_alert: { id: 1, status: 'active' } });
  await card('Leave the valley.').waitFor();
  // The directory names whoever calls for help.
  await eventually(() => server.requestsTo('/members')).not.toEqual([]);
  const jonas = await MemberInTest.join(server, 'jonas');
  await jonas.ask('ptt-start-sos', { request_id: 'his' });
  await page.getByTestId('ptt-emergency').waitFor();
  // The list is compared as a whole, so it also proves that the drill raised no notification while
  // the app was in front.
  await eventually(shown).toEqual(['Emergency alert', 'Jonas Lindqvist needs help']);
  // The channel's banner stands before them, and names him.
  expect(await card('needs help').count()).toBe(0);
  // A card that was told again carries such a count, so none may be there.
  expect(await page.getByRole('img', { name: /^happened \d times/ }).count()).toBe(0);
  await jonas.ask('ptt-end-sos', {});
  // The end of the SOS takes its notification away and leaves the other emergency alone.
  await eventually(shown).toEqual(['Emergency alert']);
  jonas.socket.close();

  // In the background, by every way at once and by each alone.
  await turn(page, 'hidden');
  writes(server, 'mei', { to: 'amara' }, 'The splints have come.');
  systemWrites(server, 'amara', 'Table four.', { system_name: 'Dispatch' });
  onlyBy(server, ['liveLine'], () => notice('By the line'));
  // With an empty list neither the live line nor the push carries the notice, so the app has to
  // find it by asking.
  onlyBy(server, [], () => notice('Lost'));
  onlyBy(server, ['push'], () => notice('By push'));
  await eventually(posted).toContain('By push');
  // All that was posted since the start, the two emergencies from the front included. `Drill` is
  // missing because it was only a card.
  const all = [
    'By push',
    'By the line',
    'Dispatch',
    'Emergency alert',
    'Jonas Lindqvist needs help',
    'Lost',
    'Mei Chen',
  ];
  // The ways differ in speed, so order doesn't count, but number does: a title posted twice makes
  // eight instead of seven.
  await eventually(() => posted().sort()).toEqual(all.sort());

  // The own SOS raises no alarm here.
  await host.talkService.press('headsetSos');
  // The server must know of the SOS before its end is asked for below.
  await eventually(() => [...server.signaling.rooms.values()].some(({ alerts }) => alerts.size > 0)).toBe(
    true,
  );
  await eventually(shown).toContain('SOS');
  await host.talkService.press('pttToggle');
  await eventually(shown).not.toContain('SOS');

  onlyBy(server, [], () => notice('Lost again'));
  // The notice sent just before, which no way carried, now has to come as a card. The last check
  // shows that it was not posted as a notification as well.
  await turn(page, 'visible');
  await card('Lost again').waitFor();
  await host.notifications.press('Mei Chen');
  await message(page, 'The splints have come.').waitFor();
  // The own SOS did post a notification, so it is left out. Otherwise the same seven must stand,
  // which also catches a repeat that came late.
  expect(
    posted()
      .filter((title) => title !== 'SOS')
      .sort(),
  ).toEqual(all);
});

it('shows an SOS, a call and a notice on a locked phone that has sixty messages', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  const shown = () => host.notifications.shown.map(({ title }) => title);
  await arriveAt(page, server);
  await signIn(page, 'amara');
  await eventually(() => pushTokensOf(server, 'amara').some((token) => token === host.push.token)).toBe(true);
  await turn(page, 'hidden');
  await host.keyguard.lock();
  for (let count = 1; count <= 20; count++) {
    writes(server, 'mei', { to: 'amara' }, `Crate ${count}`);
    writes(server, 'jonas', 'team', `Crate ${count}`);
    systemWrites(server, 'amara', `Table ${count}.`, { system_name: 'Dispatch' });
  }
  // Twenty rounds of three messages make sixty. Waiting for all of them makes sure that the SOS,
  // the notice and the call meet a phone that is already full.
  await eventually(() => postedOn(host).length).toBeGreaterThanOrEqual(60);
  wakes(server, 'amara', { kind: 'sos', title: 'Priya needs help', body: 'On the ridge' });
  // The pushed notice carries the same id as the operator's, which ties the two together as one
  // notice.
  const notice_id = operatorSendsNotice(server, 'Leave the valley');
  wakes(server, 'amara', { kind: 'broadcast', title: 'Leave the valley', body: '', notice_id });
  colleagueCalls(server, 'diego', 'amara');
  // Messages may stand beside them, so only the presence of these three is asked for.
  await eventually(shown).toEqual(
    expect.arrayContaining(['Priya needs help', 'Leave the valley', 'Diego Fuentes']),
  );
  colleagueHangsUp(server, 'diego');
  // It would open over whoever signs in next.
  operatorStopsNotice(server, notice_id);
});

it('asks its questions once, rings and invites once, and follows the accounts of the phone', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  // Both are switched off so that the app has a reason to ask for each.
  Object.assign(host.reachability, { batteryExempt: false, fullScreenCalls: false });
  const asked = () => [
    ...host.told('corvane/battery_limits', 'ask'),
    ...host.told('corvane/full_screen_calls', 'ask'),
  ];
  await arriveAt(page, server);
  // The phone is locked before the sign-in, so the app has to ask for the unlocking before it goes
  // on to calls.
  host.keyguard.isLocked = true;
  await signIn(page, 'mei');
  await sees(page, 'Unlock your phone');
  await host.keyguard.unlock();
  await sees(page, 'Calls on a locked phone');
  await page.getByRole('button', { name: /^Open settings$/i }).click();
  await eventually(asked).toHaveLength(2);
  await eventually(() => pushTokensOf(server, 'mei')).toEqual([host.push.token]);

  await turn(page, 'hidden');
  colleagueCalls(server, 'jonas', 'mei');
  // The ringing must have begun before the caller hangs up. Otherwise the wait for `null` below
  // could pass before the call had arrived at all.
  await eventually(() => host.ringer.tone).not.toBe(null);
  colleagueHangsUp(server, 'jonas');
  await eventually(() => host.ringer.tone).toBe(null);
  asksOnto(server, 'priya', 'mei', '11');
  const invitation = () => host.notifications.shown.find(({ category }) => category === 'social')?.title;
  await eventually(invitation).toContain('All stations');
  // Answered from the notification while the page stays hidden; the invitation's status on the
  // server shows that the answer got there.
  await host.notifications.press(String(invitation()), 'No thanks');
  writes(server, 'amara', { to: 'mei' }, 'Is the stretcher back?');
  await eventually(() => postedOn(host)).toContain('Amara Okafor');
  await eventually(() => server.organisation.invitations.at(-1)?.status).toBe('declined');
  // These count from the start of the phone: one ring for the call, and a single chime over the
  // invitation and the message together.
  expect(host.told('com.quenlo.corvane/ringer', 'ring')).toHaveLength(1);
  expect(host.told('com.quenlo.corvane/ringer', 'chime')).toHaveLength(1);

  await turn(page, 'visible');
  await openAccount(page);
  await press(page, 'Add account');
  await page.getByRole('button', { name: /^Back to / }).waitFor();
  await signIn(page, 'jonas');
  await isIn(page, 'Jonas Lindqvist');
  await eventually(() => pushTokensOf(server, 'jonas')).toEqual([host.push.token]);
  // This notification was meant for Mei, while the page is with Jonas. Pressing it has to change
  // the account first, and the token check after it shows that the pushes follow.
  await host.notifications.press('Amara Okafor');
  await message(page, 'Is the stretcher back?').waitFor();
  await eventually(() => pushTokensOf(server, 'mei')).toEqual([host.push.token]);

  await page.goBack();

  // Nobody who has the phone next reads what came for her.
  const shown = () => host.notifications.shown.map(({ title }) => title);
  await turn(page, 'hidden');
  writes(server, 'priya', { to: 'mei' }, 'The gate code is 4711.');
  await eventually(shown).toContain('Priya Nair');
  await turn(page, 'visible');
  await signOut(page);
  // Read in one look, so both must hold together: the server has no token under her name, and the
  // phone has given up its own.
  await eventually(() => [pushTokensOf(server, 'mei'), host.push.token]).toEqual([[], null]);
  await eventually(shown).not.toContain('Priya Nair');
  // Still two after a second account and a sign-out, so neither of them brought the questions
  // back.
  expect(asked()).toHaveLength(2);
});

it('tells somebody who allows no notifications what came while they were away, once they are back', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await arriveAt(page, server);
  // The wait begins before the sign-in, as the response could otherwise be over before anybody
  // listened.
  const conversations = page.waitForResponse((response) => response.url().includes('/chat/conversations'));
  await signIn(page, 'diego');
  await Promise.all([conversations, firstLookIsOver(page)]);
  await turn(page, 'hidden');
  wakes(server, 'diego', { kind: 'broadcast', title: 'Drill', body: 'At the gate.' });
  systemWrites(server, 'diego', 'Leave the valley.', { emergency_alert: { id: 2, status: 'active' } });
  writes(server, 'jonas', { to: 'diego' }, 'Are you out?');
  // Real time in the background, in which the page may well learn of the three events. It has to
  // keep them until somebody looks.
  await page.waitForTimeout(12_000);
  await turn(page, 'visible');
  await Promise.all(
    ['At the gate.', 'Leave the valley.', 'Are you out?'].map((words) =>
      page.getByRole('status', { name: words }).waitFor(),
    ),
  );
  expect(await page.getByRole('img', { name: /^happened \d times/ }).count()).toBe(0);
});
