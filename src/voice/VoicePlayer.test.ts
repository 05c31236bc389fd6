import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { VoicePlayer } from './VoicePlayer.ts';

/** As in Chromium: all elements share it, and only the one that opened it is told of its failure. */
interface Output {
  readonly openedBy: AudioInTest;
  readonly users: Set<AudioInTest>;
  works: boolean;
}
let output: Output | undefined;

/** As in a browser that lets no page choose the device. */
class AudioInTest {
  onerror = () => {};
  private isPlaying = false;

  set srcObject(voice: object | null) {
    this.isPlaying = false;
    output?.users.delete(this);
    if (output?.users.size === 0) output = undefined;
    if (!voice) return;
    output ??= { openedBy: this, users: new Set(), works: true };
    output.users.add(this);
  }

  async play() {
    this.isPlaying = true;
  }

  pause() {
    this.isPlaying = false;
  }

  get isHeard() {
    return this.isPlaying && output?.works;
  }
}

const voicesHeard = () => [...(output?.users ?? [])].filter(({ isHeard }) => isHeard).length;

function outputFails(): void {
  if (!output) return;
  output.works = false;
  // It tells so more than once.
  for (let time = 0; time < 2; time++) output.openedBy.onerror();
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('Audio', AudioInTest);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('plays all voices again each time after the output has failed, whoever has left meanwhile', async () => {
  const voices = Array.from({ length: 4 }, () => new VoicePlayer({} as MediaStream, 1));
  for (const voice of voices) voice.letBeHeard(true);
  for (const left of [4, 3, 2]) {
    expect(voicesHeard()).toBe(left);
    outputFails();
    expect(voicesHeard()).toBe(0);
    await vi.advanceTimersByTimeAsync(2_000);
    expect(voicesHeard()).toBe(left);
    voices.shift()?.stop();
  }
  voices.shift()?.stop();
  expect(output).toBeUndefined();
});
