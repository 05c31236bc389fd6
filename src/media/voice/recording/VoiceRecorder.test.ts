import { expect, it, vi } from 'vitest';
import { OnTheAir } from '../../../voice/OnTheAir.ts';
import { microphoneInTest } from './microphoneInTest.fixture.ts';
import { VoiceRecorder } from './VoiceRecorder.ts';

const isHeld = () => OnTheAir.instance.held().has('microphoneOpen');

it('keeps reading aloud quiet from before the microphone opens until it has closed, or was refused', async () => {
  const microphone = microphoneInTest();
  const recorder = new VoiceRecorder();
  void recorder.start('note.m4a');
  expect([microphone.isOpen(), isHeld()]).toEqual([false, true]);
  await vi.advanceTimersByTimeAsync(1000);
  expect([microphone.isOpen(), isHeld()]).toEqual([true, true]);
  recorder.dispose();
  expect([microphone.isOpen(), isHeld()]).toEqual([false, false]);

  microphone.status.mockRejectedValue(new Error('refused'));
  expect([await recorder.start('note.m4a'), isHeld()]).toEqual([false, false]);
});
