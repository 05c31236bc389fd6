/*
 * Checks which events are stored, which place goes with them and when they leave the queue. The
 * tests run on a simulated device whose clock, account and server answers they control. They read
 * the events from the last request or straight from the store.
 */
import { expect, it, vi } from 'vitest';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import { readList, readObject } from '../host/readers.ts';
import { ComingAndGoing } from './ComingAndGoing.ts';
import { reportingDevice } from './reportingDevice.fixture.ts';

it('keeps each event until the server names it, with the place that was known, and asks nobody', async () => {
  const location = new LocationInTest();
  location.permission = 'prompt';
  const { server, sent, pass } = await reportingDevice();
  const events = () => readList(sent.at(-1)?.body.events).map(readObject);
  const reporter = new ComingAndGoing();
  await reporter.noteSignedOut();
  await reporter.theyAreAt({ latitude: 46.5, longitude: 8.5, at: new Date() });
  await reporter.noteSignedOut();
  // The second sign-out fell into the same second as the first, so it had the same key and was
  // dropped. One second later the key is new, which leaves two events: one without a place and one
  // with it.
  pass(1);
  await reporter.noteSignedOut();
  expect(events().map((event) => event?.lat)).toEqual([undefined, 46.5]);

  // Only keys that are in the queue count, so the unknown one adds nothing and the result is 1.
  server.answer = () => ({ data: { data: { accepted: [events()[0]?.event_key, 'another'] } } });
  expect(await reporter.sendWhatIsWaiting()).toBe(1);
  // A failed answer names no event, so the one that is left stays in the queue.
  server.answer = () => ({ status: 503 });
  expect(await reporter.sendWhatIsWaiting()).toBe(0);
  expect(events()).toMatchObject([{ kind: 'signed_out', lat: 46.5 }]);
  expect(location.questions).toBe(0);
});

it('reports a closing that the page had no time for at the next start, without the place of that start', async () => {
  new LocationInTest().before = { latitude: 1, longitude: 2 };
  const { store, sent, pass } = await reportingDevice();
  const closedAt = Date.now();
  // This is what `noteLeaving` leaves behind if the page ends right after its first write.
  await store.setIntValue('coming_and_going_closed_at::harbour::ada', closedAt);
  // A place is added only to events at most 60 seconds old. After 61, the closing gets none, while
  // the opening gets the last known one.
  pass(61);
  await new ComingAndGoing().noteOpened();
  // `noteOpened` doesn't wait for its own sending, so the test has to.
  await vi.waitUntil(() => sent.length);
  const events = readList(sent[0]?.body.events).map(readObject);
  expect(events).toMatchObject([
    { kind: 'closed', happened_at: closedAt },
    { kind: 'opened', lat: 1, accuracy_m: 9 },
  ]);
  expect(events[0]).not.toHaveProperty('lat');
});

it('gives nobody the last place of another account on the device', async () => {
  new LocationInTest().permission = 'prompt';
  const { store, putInForce } = await reportingDevice();
  const reporter = new ComingAndGoing();
  await reporter.theyAreAt({ latitude: 46.5, longitude: 8.5, at: new Date() });
  // The last place is stored under the account's scope, so for ben there is none to fall back on.
  await putInForce('ben');
  await reporter.noteSignedOut();
  const waiting = store.getStringListValue('customer_coming_and_going_v1::harbour::ben').join();
  expect(waiting).toContain('signed_out');
  expect(waiting).not.toContain('"lat"');
  // Back with ada, her place is still there: changing accounts hides it but doesn't delete it.
  await putInForce('ada');
  expect(ComingAndGoing.lastKnownPlace()).toMatchObject({ lat: 46.5, lng: 8.5 });
});
