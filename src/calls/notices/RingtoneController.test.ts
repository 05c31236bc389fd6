/*
 * Runs the ringtone controller against stubbed playback, log and clock, so starts, stops and trace
 * texts can be compared exactly.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { RingtoneController } from './RingtoneController.ts';

afterEach(() => void vi.restoreAllMocks());

it("rings once for a call, and is not silenced by another call's end", () => {
  const play = vi.spyOn(AudioPlayerHelper, 'playCallRingtone').mockReturnValue();
  const stop = vi.spyOn(AudioPlayerHelper, 'stopCallRingtone').mockReturnValue();
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const now = vi.spyOn(Date, 'now').mockReturnValue(0);
  const ringtone = new RingtoneController();

  // The blank id is ignored, and ' a ' trims to the id already ringing, so only 'a' starts
  // playback.
  for (const id of [' ', 'a', ' a ']) ringtone.ringFor(id);
  ringtone.stopIfItIsFor('b', 'theCallIsOver');
  expect([play.mock.calls.length, stop.mock.calls.length]).toEqual([1, 0]);

  // From a start at 0, 61900 / 1000 gives 61.9, truncated to 61.
  now.mockReturnValue(61_900);
  ringtone.stopIfItIsFor('a', 'answered');
  // This ring may be a notification's.
  ringtone.stopIfItIsFor('b', 'declined');
  // The second stop finds no ring held, so it reaches the player but logs nothing.
  expect(stop).toHaveBeenCalledTimes(2);
  expect(log.mock.calls.flat()).toEqual([
    'CorvaneRing ringing for a',
    'CorvaneRing stopped ringing for a after 61s: answered',
  ]);
});
