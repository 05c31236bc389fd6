/*
 * Holds the words and moods for a call to the situations that bring them about. `situation` builds
 * an answered call between two people in which all goes well, so a case names just what differs.
 * Many cases let two conditions hold at once and so fix which of them wins; reordering the checks
 * in `callInWords` shows up here.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { CallState } from '../records/CallState.ts';
import { type CallSituation, callStatus, microphoneLine, networkLine } from './callInWords.ts';

/**
 * `wire` passes through `fromJson` as a server's answer would, while `change` is spread last and
 * overrides the rest of the situation. The 247,000 milliseconds read as 04:07.
 */
const situation = (wire: object, change: Partial<CallSituation> = {}): CallSituation => ({
  call:
    CallState.fromJson({ status: 'answered', peer_name: 'Mei Ling Chen', ...wire }) ?? expect.unreachable(),
  stage: 'up',
  isOutOfTouch: false,
  link: 'connected',
  reading: { connected: true, quality: 'good' },
  elapsed: 247_000,
  muted: false,
  missedWhileLocked: false,
  voiceWay: 'open',
  theirVoiceIsHere: true,
  ...change,
});
/**
 * Participants carry nothing but a state. By the cases below, one who has joined leaves the call
 * ringing, and two make it live.
 */
const group = (...states: string[]) => ({ is_group: true, participants: states.map((state) => ({ state })) });

// At 4 seconds without the other voice the call still connects; at 5 the limit is reached and the
// clock shows. The long name has 21 characters and is cut after 17, in the middle of the second
// word.
it.each<[object, Partial<CallSituation>, string]>([
  [{ status: 'ringing' }, { stage: 'ringing' }, 'waiting: Incoming call'],
  [{ status: 'ringing' }, { stage: 'answering' }, 'waiting: Connecting…'],
  [{ status: 'ringing', is_group: true }, { stage: 'placing' }, 'waiting: Calling…'],
  [{ status: 'ringing' }, { stage: 'calling', isOutOfTouch: true }, 'trouble: No connection'],
  // The server has yet to hear of it.
  [{}, { stage: 'over', link: 'failed' }, 'over: Call ended'],
  [group('joined', 'ringing', 'ringing'), {}, 'waiting: Ringing 2 people…'],
  [group('joined', 'joined', 'ringing'), {}, 'live: 04:07 · 2 on the call'],
  [{}, { link: 'failed' }, 'trouble: No connection'],
  [{}, { isOutOfTouch: true }, 'trouble: Reconnecting…'],
  [{}, { voiceWay: 'opening' }, 'waiting: Connecting…'],
  [{}, { voiceWay: 'blocked' }, 'waiting: Reconnecting…'],
  [{}, { theirVoiceIsHere: false, elapsed: 4_000 }, 'waiting: Connecting…'],
  // Without a microphone they send none, and hear all the same.
  [{}, { theirVoiceIsHere: false, elapsed: 5_000 }, 'live: 00:05'],
  [{}, { voiceWay: 'noMicrophone' }, 'live: 04:07'],
  [{ peer_reconnecting: true }, {}, 'waiting: Mei Ling is reconnecting…'],
  [
    { peer_reconnecting: true },
    { theirVoiceIsHere: false, elapsed: 1_000 },
    'waiting: Mei Ling is reconnecting…',
  ],
  [
    { peer_reconnecting: true, peer_name: 'Maximiliana Zielińska' },
    {},
    'waiting: Maximiliana Zieli… is reconnecting…',
  ],
])('says how the call stands: %j %j', (wire, change, said) => {
  const { mood, line } = callStatus(situation(wire, change));
  expect(`${mood}: ${line}`).toBe(said);
});

// A microphone that fails on a locked phone gets the words about unlocking, not those about a
// broken one. Of two weak networks, the person's own is named, even when the other one is worse.
it('says why nobody hears the person, and whose network is weak', () => {
  expect(microphoneLine(situation({}))).toBeNull();
  expect(microphoneLine(situation({}, { voiceWay: 'noMicrophone' }))).toMatch(/microphone does not work/);
  expect(microphoneLine(situation({}, { voiceWay: 'refused' }))).toMatch(/voice does not go out/);
  expect(microphoneLine(situation({}, { voiceWay: 'noMicrophone', missedWhileLocked: true }))).toMatch(
    /Unlock/,
  );

  const theirs = { peer_link: 'bad' };
  expect(networkLine(situation(theirs))).toBe("Mei Ling's network is very weak");
  expect(networkLine(situation(theirs, { reading: { connected: true, quality: 'weak' } }))).toBe(
    'Your network is weak',
  );
});

// With WebRTC there, this link and voice would read "Reconnecting…" with no line about the
// microphone. Its absence has to be asked first in both functions, or the person would wait for
// nothing.
it('says at once that the browser lets no voice through', () => {
  vi.stubGlobal('RTCPeerConnection', undefined);
  onTestFinished(() => void vi.unstubAllGlobals());
  const now = situation({}, { link: 'reconnecting', voiceWay: 'blocked' });
  expect(callStatus(now)).toEqual({ line: 'No connection', mood: 'trouble' });
  expect(microphoneLine(now)).toMatch(/blocked WebRTC/);
});
