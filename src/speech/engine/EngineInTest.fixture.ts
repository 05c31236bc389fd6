import { Subject } from 'rxjs';
import type { TextToSpeech, UtteranceEnd } from '../../host/speech/TextToSpeech.ts';

/** For tests: a phone's engine, which stays with a language until it is given another. */
export class EngineInTest implements TextToSpeech {
  readonly voicesChanged = new Subject<void>();
  /** As "fa-IR: the text". */
  readonly said: string[] = [];
  voices: unknown[];
  languages: string[] = [];
  /** How each utterance ends; null: only by `stop`. */
  ends: UtteranceEnd | Error | null = 'completed';
  private language = 'en-US';
  private cancel = () => {};

  constructor(...tags: string[]) {
    this.voices = tags.map((locale) => ({ locale }));
  }

  async setUp(): Promise<void> {}

  async speak(text: string): Promise<UtteranceEnd> {
    this.said.push(`${this.language}: ${text}`);
    if (this.ends instanceof Error) throw this.ends;
    return (
      this.ends ??
      new Promise((resolve) => {
        this.cancel = () => resolve('cancelled');
      })
    );
  }

  async stop(): Promise<void> {
    this.cancel();
  }

  async setLanguage(tag: string): Promise<void> {
    this.language = tag;
  }

  isLanguageAvailable = async (_tag: string): Promise<unknown> => undefined;
  isLanguageInstalled = async (_tag: string): Promise<unknown> => undefined;
  areLanguagesInstalled = async (_tags: readonly string[]): Promise<unknown> => undefined;
  getVoices = async () => this.voices;
  getLanguages = async () => this.languages;
}
