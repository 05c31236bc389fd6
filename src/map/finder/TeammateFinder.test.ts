/*
 * Drives the finder on fake timers against a scripted location and scripted answers to its
 * questions, and reads what it publishes in its state. A test starts the finder, lets time pass in
 * two ways, by running the timers or by setting the clock ahead without running them, and then
 * compares phases, ages or notes. Each test hands the timers back and stops its finder when it
 * ends, so no round runs on into the next one.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { FinderService } from './FinderService.ts';
import type { FinderTarget } from './FinderTarget.ts';
import { finderNotes } from './finderNotes.ts';
import { TeammateFinder } from './TeammateFinder.ts';

it('says how old the own position is where only masts answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The later fix lies 0.04 degrees further north, about 4.4 km, which is less than its own
  // accuracy of 5000 m. It must therefore not replace the hut as the known place.
  const hut = { latitude: 54.5, longitude: -3.1 };
  const device = new LocationInTest();
  const finder = new TeammateFinder(await signedInPrefs(), null);
  onTestFinished(() => finder.stop());
  finder.start();
  await vi.waitUntil(() => device.watches.size === 1);
  device.moveTo(hut);
  await vi.advanceTimersByTimeAsync(180_000);
  device.moveTo({ ...hut, latitude: 54.54, accuracy: 5000 });
  const { value } = finder.state;
  expect(value.me).toMatchObject(hut);
  expect(finderNotes(value, { trust: 'nothing' }).map(({ text }) => text)).toContain(
    'Your own position is not found just now. Last known 3 min ago.',
  );
});

it('says that the server is out of reach only once it was asked, and not when an older question fails late', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  new LocationInTest();
  const asked: Subject<readonly FinderTarget[]>[] = [];
  // Every question gets an answer of its own that the test settles by hand, so answers can arrive
  // in another order than the questions.
  vi.spyOn(FinderService.prototype, 'targets').mockImplementation(() => {
    const answer = new Subject<readonly FinderTarget[]>();
    asked.push(answer);
    return firstValueFrom(answer);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  const finder = new TeammateFinder(await signedInPrefs(), null);
  onTestFinished(() => finder.stop());
  const phases: string[] = [];
  const next = async (milliseconds = 0) => {
    await vi.advanceTimersByTimeAsync(milliseconds);
    phases.push(finder.state.value.phase);
  };
  finder.start();
  // The first round asks within start(), so this question already exists. Were it asked later, the
  // optional call would silently do nothing.
  asked[0]?.next([]);
  await next();
  // In a pocket, timers stand still.
  vi.setSystemTime(Date.now() + 600_000);
  // The last answer is now over 600 seconds old, but no question is waiting, so the phase stays
  // and the second one is asked. The next round finds that one still waiting and turns to
  // unreachable.
  await next(15_000);
  await next(15_000);
  asked[2]?.next([]);
  await next();
  // The second question fails after the third was answered, and must not undo that answer.
  asked[1]?.error(new Error('The gateway gave up.'));
  await next();
  expect(phases).toEqual(['answered', 'answered', 'unreachable', 'answered', 'answered']);
});

it('shows whoever takes the phone out of their pocket at once how old the places are, and asks for new ones', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  new LocationInTest();
  const position = { lat: 54.5, lng: -3.1, ageSeconds: 5, accuracyM: 8 };
  const mei: FinderTarget = { userId: 4, name: 'Mei', scope: null, position, source: null };
  const asking = vi.spyOn(FinderService.prototype, 'targets').mockResolvedValueOnce([mei]);
  onTestFinished(() => void vi.restoreAllMocks());
  const finder = new TeammateFinder(await signedInPrefs(), null);
  onTestFinished(() => finder.stop());
  finder.start();
  await vi.advanceTimersByTimeAsync(0);

  // From here on no answer comes, so what follows can only stem from the finder's own rounds.
  asking.mockReturnValue(new Promise(() => {}));
  appLifecycle.next('paused');
  vi.setSystemTime(Date.now() + 600_000);
  appLifecycle.next('resumed');
  // The 5 seconds of the answer plus 600 in the pocket make 605, and coming back has asked a
  // second time.
  expect([finder.state.value.selected?.position?.ageSeconds, asking.mock.calls.length]).toEqual([605, 2]);
  const phases: string[] = [];
  // Coming back restarts the 15-second interval: after 14 seconds no round has run, and one more
  // second brings the round that finds the question unanswered.
  for (const seconds of [14, 1]) {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    phases.push(finder.state.value.phase);
  }
  expect(phases).toEqual(['answered', 'unreachable']);
});
