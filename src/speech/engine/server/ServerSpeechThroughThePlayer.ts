/*
 * Plays a blob through an audio element of its own and releases both however it ends. A new
 * recording aborts the current one. A stop resolves the promise, while a failure or a pause from
 * outside rejects it.
 */
import { objectAddressOf } from '../../../host/files/objectAddressOf.ts';
import { SoundPlayer } from '../../../ui/sounds/SoundPlayer.ts';

/**
 * Pick leaves out the private field, so a plain object with these two methods will do as a player.
 */
export type RecordingPlayer = Pick<ServerSpeechThroughThePlayer, 'play' | 'stop'>;

/** Plays one recording at a time, where the voices and the app's sounds go. */
export class ServerSpeechThroughThePlayer {
  private playing: AbortController | null = null;

  /** Ends when the recording has played or was stopped. */
  async play(bytes: Blob): Promise<void> {
    this.stop();
    const playing = new AbortController();
    this.playing = playing;
    const { address, release } = objectAddressOf(bytes.slice(0, bytes.size, 'audio/mp4'));
    const element = new Audio(address);
    try {
      await followTheOutput(element);
      // A stop may come while the output is being set. Its abort event would be missed by then,
      // and the sound would start.
      if (!playing.signal.aborted) await played(element, playing.signal);
    } finally {
      element.pause();
      element.removeAttribute('src');
      element.load();
      release();
    }
  }

  stop(): void {
    this.playing?.abort();
    this.playing = null;
  }
}

async function followTheOutput(element: HTMLAudioElement): Promise<void> {
  try {
    if (SoundPlayer.outputDevice) await element.setSinkId(SoundPlayer.outputDevice);
  } catch (failure) {
    console.debug(`corvane.speech audio context skipped: ${failure}`);
  }
}

function played(element: HTMLAudioElement, stopped: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    // Comes before the pause in the cleanup, whose rejection then changes nothing.
    stopped.addEventListener('abort', () => resolve());
    element.onended = () => resolve();
    element.onerror = () => reject(new Error(element.error?.message));
    // Paused by the device, it would never end.
    element.onpause = () => element.ended || reject(new Error('it was paused'));
    element.play().catch(reject);
  });
}
