import { readBool, readList, readObject } from '../../host/readers.ts';
import type { TextToSpeech } from '../../host/speech/TextToSpeech.ts';
import { quietly } from '../../network/quietly.ts';

const stopsWithin = 400;

/** The device's speech engine with its answers read: a question that it does not answer gives null. */
export class PhoneTtsEngine {
  /** It stays with the last one. Until the first, it speaks as the device is set. */
  wasGivenALanguage = false;
  private readonly device: TextToSpeech;
  private current: { ended: Promise<unknown>; isStopped: boolean } | null = null;

  constructor(device: TextToSpeech) {
    this.device = device;
  }

  /** The rate stays the engine's own. */
  setUp(): Promise<void> {
    return this.device.setUp({ volume: 1, pitch: 1 });
  }

  /** Ends with the utterance. It fails if the text was not spoken to its end, unless `stop` was the reason. */
  async speak(text: string): Promise<void> {
    const ended = this.device.speak(text).catch((error: unknown) => {
      throw new Error(`speech failed: ${error instanceof Error ? error.message : error}`);
    });
    const utterance = { ended, isStopped: false };
    this.current = utterance;
    try {
      const end = await ended;
      if (end === 'completed' || utterance.isStopped) return;
      throw new Error(end === 'cancelled' ? 'speech was cancelled' : 'the engine would not speak');
    } finally {
      if (this.current === utterance) this.current = null;
    }
  }

  async stop(): Promise<void> {
    const utterance = this.current;
    if (utterance) utterance.isStopped = true;
    this.current = null;
    await this.device.stop();
    if (utterance) await quietly(() => utterance.ended, stopsWithin);
  }

  setLanguage(tag: string): Promise<void> {
    this.wasGivenALanguage = true;
    return this.device.setLanguage(tag);
  }

  isLanguageKnown(tag: string): Promise<boolean | null> {
    return this.device.isLanguageAvailable(tag).then(readBool, () => null);
  }

  isLanguageInstalled(tag: string): Promise<boolean | null> {
    return this.device.isLanguageInstalled(tag).then(readBool, () => null);
  }

  async whichAreInstalled(tags: readonly string[]): Promise<Map<string, boolean> | null> {
    const answer = await this.device.areLanguagesInstalled(tags).then(readObject, () => null);
    if (!answer) return null;
    return new Map(
      Object.entries(answer).flatMap(([tag, is]) => (typeof is === 'boolean' ? [[tag, is]] : [])),
    );
  }

  getVoices(): Promise<unknown[]> {
    return this.device.getVoices().then(readList, () => []);
  }

  getLanguages(): Promise<unknown[]> {
    return this.device.getLanguages().then(readList, () => []);
  }
}
