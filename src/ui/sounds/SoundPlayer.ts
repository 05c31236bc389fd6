declare global {
  interface AudioContext {
    /** Not every browser lets a page choose. */
    setSinkId?(deviceId: string): Promise<void>;
  }
}

/** A busy device may need a moment until it plays. After this, a short sound no longer tells what it was for. */
export const tooLate = 2_000;
/** An open way to the ear costs power, and opening it anew a moment. */
const staysAwake = 30_000;

const players = new Set<SoundPlayer>();
let outputDevice = '';

/** A way for the app's own sounds to the ear, there until it is closed. */
export class SoundPlayer {
  /** The device could not start, as while a headset connects. The browser never tries again. */
  hasFailed = false;
  private readonly context = new AudioContext({ latencyHint: 'interactive' });
  private readonly closing = new AbortController();
  private falling: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    players.add(this);
    this.context.addEventListener('error', () => {
      this.hasFailed = true;
    });
    if (outputDevice) this.followTheOutput();
    this.fallAsleepLater();
  }

  /** From now on all of them play there; an empty id is wherever the browser likes. */
  static playThrough(deviceId: string): void {
    outputDevice = deviceId;
    for (const player of players) player.followTheOutput();
  }

  static get outputDevice(): string {
    return outputDevice;
  }

  /** Gives what stops it before its end. */
  play(recording: AudioBuffer, volume = 1): () => void {
    const source = this.start(recording, volume);
    if (this.context.state !== 'running') {
      // Before the first touch a browser refuses, and would play it all later.
      setTimeout(() => this.context.state !== 'running' && source.stop(), tooLate);
    }
    this.fallAsleepLater();
    return () => source.stop();
  }

  /** Again and again until the player is closed, with so many seconds of silence in between. */
  repeat(recording: AudioBuffer, pause: number): void {
    const { length, sampleRate } = recording;
    const round = this.context.createBuffer(1, length + pause * sampleRate, sampleRate);
    round.copyToChannel(recording.getChannelData(0), 0);
    this.start(round).loop = true;
    clearTimeout(this.falling);
    const { signal } = this.closing;
    for (const touch of ['pointerup', 'keydown']) {
      document.addEventListener(touch, this.wake, { once: true, capture: true, signal });
    }
  }

  close(): void {
    players.delete(this);
    clearTimeout(this.falling);
    this.closing.abort();
    this.context.close().catch(() => {});
  }

  private start(recording: AudioBuffer, volume = 1): AudioBufferSourceNode {
    const source = this.context.createBufferSource();
    const gain = this.context.createGain();
    source.buffer = recording;
    gain.gain.value = volume;
    source.connect(gain).connect(this.context.destination);
    source.start();
    this.wake();
    return source;
  }

  private readonly wake = (): void => {
    this.context.resume().catch(() => {});
  };

  private fallAsleepLater(): void {
    clearTimeout(this.falling);
    this.falling = setTimeout(() => this.context.suspend().catch(() => {}), staysAwake);
  }

  private followTheOutput(): void {
    // A device that is gone leaves the sound where it was.
    this.context.setSinkId?.(outputDevice).catch(() => {});
  }
}
