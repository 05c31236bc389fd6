import type { Observable } from 'rxjs';

/** How an utterance ended. `refused`: it was never begun. */
export type UtteranceEnd = 'completed' | 'cancelled' | 'refused';

/** The device's own speech engine. What it says about voices is outside data, and comes as it is. */
export interface TextToSpeech {
  setUp(settings: { volume: number; pitch: number }): Promise<void>;
  /** Answers when the utterance has ended, and fails with the engine's own word for what went wrong. */
  speak(text: string): Promise<UtteranceEnd>;
  stop(): Promise<void>;
  setLanguage(tag: string): Promise<void>;
  /** Whether the engine knows the language, be its voice on the device or not. */
  isLanguageAvailable(tag: string): Promise<unknown>;
  isLanguageInstalled(tag: string): Promise<unknown>;
  areLanguagesInstalled(tags: readonly string[]): Promise<unknown>;
  getVoices(): Promise<unknown>;
  getLanguages(): Promise<unknown>;
  /** Only a browser tells. */
  readonly voicesChanged: Observable<unknown>;
}
