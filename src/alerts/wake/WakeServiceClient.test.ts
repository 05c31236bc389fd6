/*
 * Runs the wake list, the record of answered events and the handing over of the push token against
 * a test server. `start` ties one client to the app's store and gathers the titles that it raises,
 * so a test makes events on the server, catches up and compares titles, places and the number of
 * requests. What is claimed or remembered stays in the store, so the order of the steps within a
 * test matters. A second `AnsweredOnce` on an object that inherits from the store plays another
 * copy of the app.
 */
import { expect, it, vi } from 'vitest';
import type { WakeNews } from '../../../server/wake/records.ts';
import { pushTokensOf, wakes } from '../../../server/wake/verbs.fixture.ts';
import { pushChannel } from '../../host/channels/pushChannel.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { ANoticeThatWasStopped } from '../../notices/ANoticeThatWasStopped.ts';
import { alertsInTest } from '../AlertsInTest.fixture.ts';
import { AnsweredOnce } from './AnsweredOnce.ts';
import { PhoneWake } from './PhoneWake.ts';
import { WakeServiceClient } from './WakeServiceClient.ts';

async function start() {
  const app = await alertsInTest();
  const client = new WakeServiceClient(app.store);
  const raised: string[] = [];
  return {
    ...app,
    client,
    raised,
    catchUp: () =>
      client.catchUp({ somebodyIsLooking: true, raise: async ({ title }) => void raised.push(title) }),
    // Gives the event's id, which the tests need for what they claim, mark as seen or look up
    // later. What is in `more` wins over the kind, title and body given here.
    happens: (kind: WakeNews['kind'], title: string, more: Partial<WakeNews> = {}, to = 'jonas') =>
      wakes(app.server, to, { kind, title, body: 'Words', ...more }).id,
  };
}

it('passes over all that a new device finds listed, on every page, but for an SOS', async () => {
  const { server, client, catchUp, happens, raised } = await start();
  // This message is an emergency, yet it is passed over: a device without a place picks by
  // `isCallForHelp` alone, and `isEmergency` counts only once it has one.
  happens('message', 'Old', { data: { scope: 'branch', emergency_alert: { id: 3 } } });
  happens('sos', 'Help');
  for (let count = 0; count < 120; count++) happens('broadcast', 'Old');

  server.disturb('/wake/pending', { code: 'service_unavailable' });
  expect(await catchUp()).toBe(0);
  // As after an app that was killed before its toast had its time.
  await client.answered.leaveToToasts([AppAlert.of({ kind: 'message', title: 'Live', wakeId: '1' })]);
  await client.answered.giveBackWhatNoToastTold();
  expect(client.answered.hasAPlace).toBe(false);

  // Both calls share one run, so each gets that run's count of 1 while the SOS is raised once.
  expect(await Promise.all([catchUp(), catchUp()])).toEqual([1, 1]);
  happens('broadcast', 'New');
  await client.answered.putBack(0);
  await catchUp();
  await catchUp();
  expect(raised).toEqual(['Help', 'New']);
  // One message, one SOS, 120 broadcasts and the new one: 1 + 1 + 120 + 1 = 123, the id of the
  // last event.
  expect(client.answered.place).toBe(123);
});

it('tells of an emergency as soon as its page of the list has come, and then of the rest', async () => {
  const { server, store, client, catchUp, happens } = await start();
  await catchUp();
  const old = happens('sos', 'Old');
  for (let count = 0; count < 320; count++) happens('broadcast', 'Drill');
  happens('message', 'Fire', { data: { scope: 'branch', emergency_alert: { id: 3 } } });
  const latest = happens('sos', 'Latest');
  const before = server.requestsTo('/wake/pending').length;
  const raised: [string, number][] = [];
  const raise = async ({ title }: AppAlert) =>
    void raised.push([title, server.requestsTo('/wake/pending').length - before]);
  expect(await client.catchUp({ somebodyIsLooking: false, raise })).toBe(323);
  // The second number is how many pages had been asked for by then. The 323 events fill four
  // pages, and a fifth that brings nothing new ends the list. "Old" is told after the first page,
  // "Fire" and "Latest" after the fourth, and the drills only after the fifth.
  expect(raised.slice(0, 4)).toEqual([
    ['Old', 1],
    ['Fire', 4],
    ['Latest', 4],
    ['Drill', 5],
  ]);
  // A push may still come late.
  const otherCopy = new AnsweredOnce(Object.create(store));
  // The 320 drills are claimed after the emergencies and could crowd them out of the record, which
  // is why `unanswered` remembers the emergencies once more at the end.
  expect([old, latest].map((id) => otherCopy.wasAnswered(id))).toEqual([true, true]);
});

// The last value says whether the client waits and asks on within the same run. A dropped line
// ends the listing instead, and the device is left without a place.
it.each([
  ['breaks', { drop: true }, false],
  ['refuses them for a while', { code: 'service_unavailable' }, true],
  ['has a limit that answers with a page', { status: 503, body: '<h1>Service Unavailable</h1>' }, true],
] as const)(
  'tells a new device once of an SOS among years of messages, also where the line %s',
  async (_how, disturbance, isAskedOn) => {
    const { server, store, client, happens } = await start();
    for (let count = 0; count < 50; count++) happens('message', 'Old');
    const help = happens('sos', 'Help');
    for (let count = 0; count < 4100; count++) happens('message', 'Old');
    happens('sos', 'Help at last');
    // The timer of rxjs runs on `setInterval`, so these two are enough to skip the wait of 30
    // seconds, while `setTimeout` stays real for everything else.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    const raised: string[] = [];
    const catchUp = () =>
      client.catchUp({
        somebodyIsLooking: true,
        raise: async ({ title }) => {
          // `push` gives the new length, so this happens at the first title only. The emergencies
          // of a page are raised before the next page is asked for, so it is that next request
          // that is disturbed.
          if (raised.push(title) === 1) server.disturb('/wake/pending', disturbance);
        },
      });
    const first = catchUp();
    if (isAskedOn) await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
    await vi.advanceTimersByTimeAsync(30_000);
    await first;
    expect(client.answered.hasAPlace).toBe(isAskedOn);
    const otherCopy = new AnsweredOnce(Object.create(store));
    // Where the line broke, the second run lists from the start again, and only this claim keeps
    // "Help" from being told twice.
    expect(otherCopy.wasAnswered(help)).toBe(true);
    await catchUp();
    expect(raised).toEqual(['Help', 'Help at last']);
  },
);

it.each([
  ['a new device', true],
  ['one that was off for weeks', false],
])('lists thousands of messages once to %s, however often it looks meanwhile', async (_whose, isNew) => {
  const { server, client, catchUp, happens } = await start();
  if (!isNew) await catchUp();
  const asked = server.requestsTo('/wake/pending').length;
  for (let count = 0; count < 250; count++) happens('message', 'Old');
  const taken: number[] = [];
  const looks = Array.from({ length: 3 }, () =>
    client.unanswered(async (events) => void taken.push(events.length)),
  );
  await Promise.all(looks);
  // Only the look whose listing ran has events to hand over; the other two hand over empty lists,
  // which `filter(Boolean)` leaves out. For a new device, `take` gets only calls for help, and
  // here there are none.
  expect(taken.filter(Boolean)).toEqual(isNew ? [] : [250]);
  // Three pages for 250 events and an empty one to end the list: four requests for all three looks
  // together.
  expect(server.requestsTo('/wake/pending')).toHaveLength(asked + 4);
});

it('raises nothing that was taken back, and tells "no more" from "could not ask"', async () => {
  const { server, client, catchUp, happens, raised } = await start();
  await catchUp();
  happens('message', 'Withdrawn', { data: { withdrawn: true } });
  happens('broadcast', 'Stopped', { notice_id: '71' });
  ANoticeThatWasStopped.heard('notice-71');
  // An SOS is raised even when marked as withdrawn, since `TakenBack` judges only messages and
  // broadcasts.
  const sos = happens('sos', 'Help', { data: { withdrawn: true } });
  await catchUp();
  expect(raised).toEqual(['Help']);

  expect(await client.stillHolds(sos, 'sos')).toBe(true);
  await client.markSeen([sos]);
  expect(await client.stillHolds(sos, 'sos')).toBe(false);
  server.disturb('/wake/pending', { drop: true });
  // Null must stay apart from false: `sosIsOver` takes a notification down on false alone, so a
  // broken line must not look like the end of an SOS.
  expect(await client.stillHolds(sos, 'sos')).toBe(null);
});

it('grants an event to one of two copies, and keeps the accounts apart', async () => {
  const { store, client, catchUp, switchTo } = await start();
  await catchUp();
  const otherCopy = () => new AnsweredOnce(Object.create(store));
  expect(await Promise.all([client.answered.claim(7, 'sos'), otherCopy().claim(7, 'sos')])).toEqual([
    true,
    false,
  ]);
  // The record is bounded: the ids from 100 to 399 push out 7, while 100 is still kept.
  await client.answered.remember(Array.from({ length: 300 }, (_, index) => 100 + index));
  expect([7, 100].map((id) => otherCopy().wasAnswered(id))).toEqual([false, true]);

  const late = client.answered;
  await switchTo('mei');
  await catchUp();
  // `late` was made for the account before. Its move must not touch the place of the one now
  // signed in, for whom 100 is also still free to claim.
  await late.moveTo(500);
  expect(client.answered.place).toBe(0);
  expect(await client.answered.claim(100, 'sos')).toBe(true);
});

it('reads the store once for all events that come while it is being read', async () => {
  const { store, client, catchUp } = await start();
  await catchUp();
  const reading = vi.spyOn(store, 'reload');
  const ids = Array.from({ length: 100 }, (_, n) => 1000 + n);
  // Each id is claimed twice in one go: the first hundred claims are granted and their hundred
  // repeats refused, after a single reading of the store.
  expect(await Promise.all([...ids, ...ids].map((id) => client.answered.claim(id, 'message')))).toEqual(
    [true, false].flatMap((isGranted) => ids.map(() => isGranted)),
  );
  expect(reading).toHaveBeenCalledTimes(1);
  expect(ids.every((id) => new AnsweredOnce(Object.create(store)).wasAnswered(id))).toBe(true);
});

it('hands the push token over until it is taken, again for the next account, and takes it back at sign-out', async () => {
  const { server, switchTo } = await start();
  vi.spyOn(pushChannel, 'token').mockResolvedValue('first');
  const phone = new PhoneWake();
  server.disturb('/wake/subscribe', { code: 'service_unavailable' });
  for (let count = 0; count < 3; count++) await phone.makeSureTheServerKnows();
  // Three calls make two requests: the first fails, the second is taken, and the third finds the
  // token known for this visit.
  expect(server.requestsTo('/wake/subscribe').map(({ body }) => body)).toEqual(
    Array(2).fill({ transport: 'fcm', token: 'first', platform: 'android' }),
  );

  await switchTo('mei');
  await phone.makeSureTheServerKnows();
  expect(pushTokensOf(server, 'mei')).toEqual(['first']);
  await phone.tokenChanged('second');
  expect(pushTokensOf(server, 'mei')).toContain('second');

  await phone.unsubscribe();
  await phone.forget();
  // The visit is still the one that is signing out, so nothing is handed over. Otherwise the
  // channel would give "first" again, and `token` would no longer be null.
  await phone.makeSureTheServerKnows();
  expect(pushTokensOf(server, 'mei')).toEqual(['first']);
  expect(phone.token).toBe(null);
});
