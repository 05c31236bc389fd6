import { BehaviorSubject, exhaustMap, Subject } from 'rxjs';
import { pause } from '../network/pause.ts';

/** True while the browser keeps the channel silent: it plays nothing until the person has touched the page. */
export const voicesWaitForATouch = new BehaviorSubject(false);

const players = new Set<VoicePlayer>();
/** Chromium tells only this one that their output has failed, so it keeps its stream until all have gone. */
let first: VoicePlayer | undefined;
let outputDevice = '';
const playsAgainAfter = 500;
/** A driver starts anew, or the browser's process for the sound. */
const outputIsBackWithin = 2_000;

const outputFailed = new Subject<void>();
outputFailed.pipe(exhaustMap(() => VoicePlayer.openTheOutputAnew())).subscribe();

/**
 * Plays one voice. Each has an audio element of its own: that is a short way to the ear, and the browser's echo
 * cancellation knows what comes out of it.
 */
export class VoicePlayer {
  private readonly voice: MediaStream;
  private readonly element = new Audio();
  private isHeard: boolean | null = null;

  /** Begins with the first word on whether it is to be heard. */
  constructor(voice: MediaStream, volume: number) {
    this.voice = voice;
    this.takeTheVoice();
    this.element.onerror = () => outputFailed.next();
    // Until it stops, only the browser pauses a voice, as when a phone freezes the page, and leaves it so. Some do so
    // again and again.
    this.element.onpause = () => void this.playAgain();
    this.volume = volume;
    players.add(this);
  }

  /** From now on all voices go there; an empty id is wherever the browser likes. False when that can't be had. */
  static async playThrough(deviceId: string): Promise<boolean> {
    try {
      await new Audio().setSinkId(deviceId);
    } catch {
      return false;
    }
    outputDevice = deviceId;
    await Promise.all([...players].map((player) => player.takeOutputDevice()));
    return true;
  }

  /** All voices share one output. Once it has failed, it is silent until each of them has let go of it. */
  static async openTheOutputAnew(): Promise<void> {
    await pause(outputIsBackWithin);
    first?.letGo();
    for (const player of players) player.letGo();
    // Before they play again: otherwise one may come back to a device that is gone.
    await Promise.all([...players].map((player) => player.takeOutputDevice()));
    for (const player of players) {
      player.takeTheVoice();
      void player.start();
    }
  }

  /** From 0 to 1. */
  set volume(volume: number) {
    this.element.volume = Math.min(Math.max(volume, 0), 1);
  }

  /** One that isn't heard plays all the same: the browser might not let it begin later. */
  letBeHeard(isHeard: boolean): void {
    if (isHeard === this.isHeard) return;
    this.isHeard = isHeard;
    this.element.muted = !isHeard;
    // Before a touch, a browser plays what is muted, and stops it as soon as it no longer is.
    void this.start();
  }

  stop(): void {
    players.delete(this);
    if (this === first) this.element.pause();
    else this.letGo();
    if (players.size > 0) return;
    first?.letGo();
    if (voicesWaitForATouch.value) voicesWaitForATouch.next(false);
  }

  private takeTheVoice(): void {
    first ??= this;
    this.element.srcObject = this.voice;
  }

  private letGo(): void {
    if (this === first) first = undefined;
    this.element.srcObject = null;
  }

  private async playAgain(): Promise<void> {
    await pause(playsAgainAfter);
    if (players.has(this)) await this.start();
  }

  private async start(): Promise<void> {
    if (outputDevice) await this.takeOutputDevice();
    if (await this.refusesToPlay()) waitForATouch();
  }

  private async takeOutputDevice(): Promise<void> {
    try {
      await this.element.setSinkId(outputDevice);
    } catch {
      // A device that is gone leaves the voice where it was, and not every browser lets a page choose.
    }
  }

  async refusesToPlay(): Promise<boolean> {
    try {
      await this.element.play();
      return false;
    } catch (error) {
      return error instanceof DOMException && error.name === 'NotAllowedError';
    }
  }
}

function waitForATouch(): void {
  voicesWaitForATouch.next(true);
  // Not every one of them counts as a touch in every browser. Those that listen already are not added again.
  for (const event of ['pointerdown', 'pointerup', 'keydown']) {
    document.addEventListener(event, playWaitingVoices, { capture: true });
  }
}

/** Worth a try after a touch, and when the microphone is open: a page that listens may also speak. */
export async function playWaitingVoices(): Promise<void> {
  if (!voicesWaitForATouch.value) return;
  const refusals = await Promise.all([...players].map((player) => player.refusesToPlay()));
  voicesWaitForATouch.next(refusals.includes(true));
}
