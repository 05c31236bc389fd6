/*
 * Follows the recorder through opening, refusal, a long wait for permission and a playing voice
 * message, on a clock that moves only when a test moves it. The shared OnTheAir and VoicePlayback
 * instances outlive a recorder, so the tests dispose of theirs and take back what they hold
 * themselves.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { PlatformPermissions } from '../../../account/permissions/PlatformPermissions.ts';
import { OnTheAir } from '../../../voice/OnTheAir.ts';
import { VoicePlayback } from '../playing/VoicePlayback.ts';
import { microphoneInTest } from './microphoneInTest.fixture.ts';
import { VoiceRecorder } from './VoiceRecorder.ts';

/**
 * The async form also lets waiting promises go on between timers, which start needs to get from
 * one step to the next.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const isHeld = () => OnTheAir.instance.held().has('microphoneOpen');

it('keeps reading aloud quiet from before the microphone opens until it has closed, or was refused', async () => {
  const microphone = microphoneInTest();
  const recorder = new VoiceRecorder();
  void recorder.start('note.m4a');
  // Enough for the permission check, while the microphone takes 400 ms to open: the hold has to
  // come first.
  await pass(1);
  expect([microphone.isOpen(), isHeld()]).toEqual([false, true]);
  await pass(1000);
  expect([microphone.isOpen(), isHeld()]).toEqual([true, true]);
  recorder.dispose();
  expect([microphone.isOpen(), isHeld()]).toEqual([false, false]);

  // The check fails before the recorder takes its hold again, and start turns the error into
  // false.
  microphone.status.mockRejectedValue(new Error('refused'));
  expect([await recorder.start('note.m4a'), isHeld()]).toEqual([false, false]);
});

it('keeps no call from ringing while the question for the microphone stands', async () => {
  const microphone = microphoneInTest();
  const answer = new Subject<'granted'>();
  microphone.status.mockResolvedValue('denied');
  vi.spyOn(PlatformPermissions, 'request').mockReturnValue(firstValueFrom(answer));
  const recorder = new VoiceRecorder();
  void recorder.start('note.m4a');
  expect(isHeld()).toBe(false);
  // A minute without an answer must leave the hold untaken; it comes only after the grant.
  await pass(60_000);
  expect(isHeld()).toBe(false);
  answer.next('granted');
  await pass(1000);
  expect([microphone.isOpen(), isHeld()]).toEqual([true, true]);
  recorder.dispose();
});

it('pauses a voice message, which would be heard in the recording', async () => {
  microphoneInTest();
  const { state } = VoicePlayback.instance;
  // They play it in a call, whose microphone is open already.
  OnTheAir.instance.hold('call', 'microphoneOpen');
  onTestFinished(() => OnTheAir.instance.hold('call', null));
  // Set by hand, as no sound is really played; the recorder has to turn it back.
  state.next({ ...state.value, playing: true });
  const recorder = new VoiceRecorder();
  void recorder.start('note.m4a');
  await pass(1);
  expect(state.value.playing).toBe(false);
  recorder.dispose();
});
