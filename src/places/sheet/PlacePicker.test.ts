/*
 * Runs the picker against a simulated device location and checks what it would send in each case.
 * Tests set what the device answers, let the first search end through `started`, then move the map
 * or change the device and read `state` and `choice`. Several of them trigger a second search and
 * wait for it with `found`.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { PlacePicker } from './PlacePicker.ts';

const me = { latitude: 47, longitude: 11 };
/**
 * It lies 0.0003 degrees off, just over the picker's slack of 0.0002, so it counts as picked.
 */
const away = { latitude: 47, longitude: 11.0003 };
const whereTheyAre = { ...me, forSeconds: 0, isPicked: false };

async function started() {
  const picker = new PlacePicker();
  picker.start();
  onTestFinished(() => picker.stop());
  await found(picker);
  return picker;
}
/**
 * This returns at once if no search is running. It works after a trigger because `findThem` sets
 * `finding` before it first waits.
 */
const found = (picker: PlacePicker) => vi.waitUntil(() => !picker.state.value.finding);

it('sends the pin once it is away, but shares only where the person is', async () => {
  new LocationInTest().now = me;
  const picker = await started();
  picker.mapMovedTo(away);
  expect(picker.choice()).toEqual({ ...away, forSeconds: 0, isPicked: true });
  expect(picker.choice(3600)).toEqual({ ...whereTheyAre, forSeconds: 3600 });
  // Only 0.0001 degrees off, this is within the slack: the pick is cleared and the person's own
  // position is sent again.
  picker.mapMovedTo({ ...me, latitude: 47.0001 });
  expect(picker.choice()).toEqual(whereTheyAre);
});

it('lets a place be picked without a position, and looks again when the app comes back', async () => {
  const location = new LocationInTest();
  const picker = await started();
  expect([picker.state.value.problem, picker.choice()]).toEqual(['failed', null]);
  picker.mapMovedTo(away);
  // The pin can be sent once, but a live share needs the person's own position, and there is none
  // yet.
  expect([picker.choice(), picker.choice(900)]).toEqual([{ ...away, forSeconds: 0, isPicked: true }, null]);

  location.now = me;
  appLifecycle.next('paused');
  appLifecycle.next('resumed');
  await found(picker);
  // The new search has also dropped the earlier pick, so the choice is where they are and no
  // longer `away`.
  expect([picker.state.value.problem, picker.choice()]).toEqual([null, whereTheyAre]);
});

it('looks again once the browser allows it', async () => {
  const location = Object.assign(new LocationInTest(), { now: me, permission: 'denied' });
  const picker = await started();
  expect(picker.state.value.problem).toBe('refusedForGood');
  // No lifecycle event is sent here, so the change of the permission alone has to start the
  // search.
  location.permission = 'granted';
  await found(picker);
  expect(picker.state.value).toMatchObject({ problem: null, whereIAm: me });
});

it('may send where they were last, and knows when that was', async () => {
  const location = new LocationInTest();
  const foundAt = Date.now() - 720_000;
  location.before = { ...me, foundAt };
  const picker = await started();
  expect([picker.state.value.lastKnownAt, picker.choice()]).toEqual([new Date(foundAt), whereTheyAre]);
  location.now = me;
  // A fresh fix replaces the one from 12 minutes ago, and with it goes the time that was shown.
  await picker.findThem();
  expect(picker.state.value.lastKnownAt).toBeNull();
});

it('lets whoever is known exactly share live where only a mast answers, and says how old that is', async () => {
  const location = new LocationInTest();
  location.before = { ...me, foundAt: Date.now() - 720_000 };
  const picker = await started();
  expect(picker.state.value.isFound).toBe(false);
  // 0.04 degrees of latitude are about 4.4 km, so the older exact place still lies within the 5000
  // m by which this answer may be off. That place is kept, with its age, and now counts as found.
  location.now = { ...away, latitude: 47.04, accuracy: 5000 };
  await picker.findThem();
  expect(picker.state.value).toMatchObject({ whereIAm: me, isFound: true });
  expect(picker.state.value.lastKnownAt).not.toBeNull();
  expect(picker.choice(900)).toMatchObject({ ...me, forSeconds: 900 });
});

it("takes no mast's position for good: it looks on until they are found exactly", async () => {
  const location = Object.assign(new LocationInTest(), { now: { ...away, latitude: 47.04, accuracy: 5000 } });
  const picker = await started();
  expect(picker.state.value.whereIAm?.accuracyMetres).toBe(5000);
  // The search that goes on after a rough fix opens a watch. The move has to come after that, or
  // nobody would be listening for it.
  await vi.waitUntil(() => location.watches.size === 1);
  location.moveTo(me);
  expect(picker.choice(900)).toEqual({ ...whereTheyAre, forSeconds: 900 });
  // An exact fix ends the search, and the watch must not outlive it.
  expect(location.watches.size).toBe(0);
});
