/*
 * Drives KeyLearning with made-up key events and a fake clock, and opens its sheet once without a
 * real page. The events go straight into HardwareKeys.captured and the volume key calls are
 * replaced, so no phone is needed. The tests look at the state, at whether the stream still has a
 * listener, and at whether the volume keys were given back.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { HardwareKeys } from '../../../keys/HardwareKeys.ts';
import { VolumeKeysControl } from '../../../keys/VolumeKeysControl.ts';
import { dismissAllModals, openModals } from '../../../ui/layout/modals.ts';
import { KeyLearning } from './KeyLearning.ts';
import { LearnAPhoneKeySheet } from './LearnAPhoneKeySheet.tsx';

// Vitest lifts this call above the imports, so the constant is already true when the modules under
// test read it.
vi.mock('../../../host/inAndroidHost.ts', () => ({ inAndroidHost: true }));

const [home, volumeUp, volumeDown, camera] = [3, 24, 25, 27];
const down = (keyCode: number, repeat = 0) =>
  HardwareKeys.captured.next({ keyCode, scanCode: 0, isDown: true, repeat });

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(VolumeKeysControl, 'interceptBoth').mockResolvedValue();
  vi.spyOn(VolumeKeysControl, 'apply').mockResolvedValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('takes the first fresh press of a key that is free, and then gives the keys back', () => {
  const learning = new KeyLearning(({ keyCode }) => keyCode === volumeDown);
  learning.listen();
  // Neither of these two counts: home is passed over, and a repeat of 1 comes from a key that is
  // being held, so the state stays as it was.
  down(home);
  down(volumeUp, 1);
  expect(learning.state.value).toEqual({ stage: 'listening', wasRefused: false });
  down(camera);
  down(volumeUp);
  vi.advanceTimersByTime(20_000);
  expect(learning.state.value).toMatchObject({ stage: 'detected', event: { keyCode: camera } });
  expect(HardwareKeys.captured.observed).toBe(false);
  expect(VolumeKeysControl.apply).toHaveBeenCalledOnce();
});

it('refuses the other key, waits no longer for that, and then still says why', () => {
  const learning = new KeyLearning(({ keyCode }) => keyCode === volumeDown);
  learning.listen();
  // One millisecond short of the 20 seconds. The refused press must not start the wait over, so
  // the 1 ms further down ends it.
  vi.advanceTimersByTime(19_999);
  down(volumeDown);
  expect(learning.state.value).toEqual({ stage: 'listening', wasRefused: true });
  vi.advanceTimersByTime(1);
  expect(learning.state.value).toEqual({ stage: 'nothingCame', wasRefused: true });
  expect(HardwareKeys.captured.observed).toBe(false);
});

it('comes up as a sheet on a wide window too, without a grip, and listens no longer once that is closed', async () => {
  vi.stubGlobal('window', { innerWidth: 1440, innerHeight: 860 });
  vi.stubGlobal('document', {});
  vi.stubGlobal('getComputedStyle', () => ({ fontSize: '16px' }));
  const stop = vi.spyOn(KeyLearning.prototype, 'stop');
  const closed = LearnAPhoneKeySheet.open({
    title: '',
    isTaken: () => false,
    refusal: '',
    onSave: async () => {},
  });
  expect(openModals.value).toMatchObject([{ kind: 'sheet' }]);
  expect(openModals.value[0]?.options.showDragHandle).toBeUndefined();
  dismissAllModals();
  await closed;
  vi.unstubAllGlobals();
  // Once and no more, because listen(), which calls stop() itself, is not used in this test.
  expect(stop).toHaveBeenCalledOnce();
});
