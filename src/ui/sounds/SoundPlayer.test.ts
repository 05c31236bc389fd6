/*
 * Runs the real SoundPlayer and SfxCue against an imitated audio context, with fake timers in
 * place of waiting. The tests set isTouched to say whether the browser allows sound, then read the
 * state of the context and the calls to its source. Each new context puts itself into one shared
 * variable, which is how a test gets at the private one of a player.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SfxCue } from './SfxCue.ts';
import { SoundPlayer } from './SoundPlayer.ts';

// Vitest moves this above the imports. It works although the recording is declared further down,
// because that is read only when a cue is played.
vi.mock('./loadRecording.ts', () => ({ loadRecording: async () => recording }));

/** A browser that keeps a page silent until it is touched, and then plays what has waited. */
let isTouched = false;
let context: AudioContextInTest;

class AudioContextInTest extends EventTarget {
  /**
   * Read once, when the context is made, so a test that wants it running from the start sets
   * isTouched before it creates the player.
   */
  state = isTouched ? 'running' : 'suspended';
  /**
   * One source for all sounds of a context, so its calls add up. Its connect gives back the gain,
   * as the player chains a second connect onto it.
   */
  readonly source = { connect: (gain: unknown) => gain, start: vi.fn(), stop: vi.fn() };

  constructor() {
    super();
    context = this;
  }

  createGain = () => ({ gain: {}, connect() {} });
  createBuffer = () => ({ copyToChannel() {} });
  createBufferSource = () => this.source;

  /**
   * Without an await inside, the state changes before the call returns, so a test can check it
   * right after the touch.
   */
  async resume() {
    if (isTouched) this.state = 'running';
  }

  async close() {
    this.state = 'closed';
  }

  async suspend() {
    this.state = 'suspended';
  }
}

const recording = { length: 1, sampleRate: 1, getChannelData() {} } as unknown as AudioBuffer;

// The globals must be in place before a player is made: it opens its context at once, and repeat
// listens on the document.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('AudioContext', AudioContextInTest);
  vi.stubGlobal('document', new EventTarget());
  isTouched = false;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// The refused sound is stopped after the 2,000 ms of tooLate. The minute at the end is longer than
// the 30 seconds after which an idle player suspends; repeat has to clear that timer, or the
// ringing would break off.
it('forgets a short sound that the browser refused, and starts what rings with the first touch', async () => {
  const player = new SoundPlayer();
  player.play(recording);
  await vi.advanceTimersByTimeAsync(2_000);
  expect(context.source.stop).toHaveBeenCalledOnce();

  player.repeat(recording, 1);
  isTouched = true;
  document.dispatchEvent(new Event('pointerup'));
  expect(context.state).toBe('running');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(context.state).toBe('running');
});

// The first touch uses up only the pointerup listener. The keydown one is still there until close
// aborts its signal; otherwise it would resume the context and the state would be "running".
it('waits for no touch once it is closed', () => {
  const player = new SoundPlayer();
  player.repeat(recording, 1);
  document.dispatchEvent(new Event('pointerup'));
  player.close();
  isTouched = true;
  document.dispatchEvent(new Event('keydown'));
  expect(context.state).toBe('closed');
});

// Playing resumes the context before its state is looked at, so no timer is set that would stop
// the sound two seconds later.
it('saves power while nothing is played, and is there again for the next sound', async () => {
  isTouched = true;
  const player = new SoundPlayer();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(context.state).toBe('suspended');
  player.play(recording);
  await vi.advanceTimersByTimeAsync(2_000);
  expect(context.state).toBe('running');
  expect(context.source.stop).not.toHaveBeenCalled();
});

// Each round waits a second, longer than the 160 ms in which a cue won't repeat, and then lets the
// pending promises run. The error alone opens nothing: the context is replaced only by the next
// play, and then kept.
it('takes another way for the next sound after one that could not start', async () => {
  isTouched = true;
  const cue = new SfxCue('message');
  const play = async () => {
    await vi.advanceTimersByTimeAsync(1_000);
    cue.play('always');
    await vi.advanceTimersByTimeAsync(0);
    return context;
  };
  const first = await play();
  expect(await play()).toBe(first);
  first.dispatchEvent(new Event('error'));
  expect(context).toBe(first);
  const next = await play();
  expect(next).not.toBe(first);
  expect(next.source.start).toHaveBeenCalledOnce();
  expect(await play()).toBe(next);
});
