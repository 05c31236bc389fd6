/*
 * Follows what the phone is told as holds come and go. Both channel calls are replaced by entries
 * in `asked`, so a repeated request would show up, and fake time steps through the delay before
 * the sound gives way.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { audioModeChannel } from '../host/channels/audioModeChannel.ts';
import { TheSoundComesFirst } from './TheSoundComesFirst.ts';

let asked: string[];

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  vi.spyOn(audioModeChannel, 'soundComesFirst').mockImplementation(async () => void asked.push('first'));
  vi.spyOn(audioModeChannel, 'soundGivesWay').mockImplementation(async () => void asked.push('gives way'));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('keeps other apps quiet between two sentences, and gives way a moment after the last', () => {
  const sound = new TheSoundComesFirst();
  sound.hold('call', false);
  sound.hold('call', true);
  sound.hold('voice#1/floor', true);
  sound.hold('call', false);
  // The last hold goes here and the 1500 ms begin. After 1400 a new hold cancels them, so the next
  // 5000 bring nothing.
  sound.releaseEverythingFrom('voice#1/');
  vi.advanceTimersByTime(1400);
  sound.hold('call', true);
  vi.advanceTimersByTime(5000);
  expect(asked).toEqual(['first']);
  sound.hold('call', false);
  vi.advanceTimersByTime(1500);
  expect(asked).toEqual(['first', 'gives way']);
});

it('gives way at once when everything is over', () => {
  const sound = new TheSoundComesFirst();
  // With nothing held before, the phone is told nothing.
  sound.giveBackNow();
  sound.hold('call', true);
  sound.giveBackNow();
  vi.advanceTimersByTime(5000);
  expect(asked).toEqual(['first', 'gives way']);
});
