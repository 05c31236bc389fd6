/*
 * Checks which figure stands for the time from press to talk: none before a row is seen, then that
 * of the press outcome, and that of the press timing once there is one.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '../../network/contractReaders.ts';
import { TalkSeen } from './TalkSeen.ts';

it('measures talk by its microphone, and only without that by the word of the app', () => {
  const talk = new TalkSeen();
  const see = (name: string, data: JsonObject) =>
    talk.see({ seq: 1, t: 0, cat: 'headset', lvl: 'info', corr: null, name, data });
  expect(talk.pressToTalk).toEqual({ pressToTalkMs: null, pressToTalkFrom: null });
  see('press_outcome', { outcome: 'talk_started', from_press_ms: 70 });
  see('press_outcome', { outcome: 'talk_started' });
  expect(talk.pressToTalk).toEqual({ pressToTalkMs: 70, pressToTalkFrom: 'press_outcome' });
  // In order these are 90, 120, 180 and 300, and the upper of the two in the middle is expected.
  for (const audio_from_press_ms of [120, 300, 180, 90]) see('press_timing', { audio_from_press_ms });
  expect(talk.pressToTalk).toEqual({ pressToTalkMs: 180, pressToTalkFrom: 'press_timing' });
});
