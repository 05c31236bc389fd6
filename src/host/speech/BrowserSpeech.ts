import { filter, Subject } from 'rxjs';
import { appLifecycle } from '../appLifecycle.ts';
import { deviceLanguage } from './deviceLanguage.ts';
import { deviceTagFor } from './deviceTagFor.ts';
import type { TextToSpeech, UtteranceEnd } from './TextToSpeech.ts';

/** A browser's list is empty until its engine has started, and stays so where there is none. */
const voicesComeWithin = 4_000;

/** The browser's speech synthesis. It has a voice or it has not: there is nothing to download. */
export class BrowserSpeech implements TextToSpeech {
  readonly voicesChanged = new Subject<void>();

  private settings = { volume: 1, pitch: 1 };
  private language = deviceLanguage() ?? '';
  private voices = new Map<string, SpeechSynthesisVoice>();
  private started: Promise<void> | undefined;
  private stops = 0;
  /** A browser tells nothing more of an utterance that the page holds no reference to. */
  private readonly underWay = new Set<SpeechSynthesisUtterance>();

  constructor() {
    // The browser would read on for a page that is gone, while the next one begins anew.
    appLifecycle.pipe(filter((state) => state === 'detached')).subscribe(() => this.stop());
  }

  async setUp(settings: { volume: number; pitch: number }): Promise<void> {
    this.settings = settings;
  }

  async speak(text: string): Promise<UtteranceEnd> {
    const { stops } = this;
    const tags = await this.getLanguages();
    if (stops !== this.stops) return 'cancelled';

    // Without a name, a browser takes any voice that resembles the language, also one that sends the text elsewhere.
    const tag = deviceTagFor(this.language, tags) ?? deviceTagFor('en', tags) ?? tags[0];
    const voice = this.voices.get(tag ?? '');
    if (!voice) return 'refused';
    const how = { ...this.settings, voice, lang: voice.lang };
    const utterance = Object.assign(new SpeechSynthesisUtterance(text), how);
    this.underWay.add(utterance);
    return uttered(utterance).finally(() => this.underWay.delete(utterance));
  }

  async stop(): Promise<void> {
    this.stops++;
    if (this.underWay.size > 0) speechSynthesis.cancel();
  }

  async setLanguage(tag: string): Promise<void> {
    this.language = tag;
  }

  isLanguageAvailable(tag: string): Promise<boolean> {
    return this.isLanguageInstalled(tag);
  }

  async isLanguageInstalled(tag: string): Promise<boolean> {
    return deviceTagFor(tag, await this.getLanguages()) !== null;
  }

  async areLanguagesInstalled(tags: readonly string[]): Promise<Record<string, boolean>> {
    const has = await this.getLanguages();
    return Object.fromEntries(tags.map((tag) => [tag, deviceTagFor(tag, has) !== null]));
  }

  async getVoices(): Promise<{ locale: string }[]> {
    return (await this.getLanguages()).map((locale) => ({ locale }));
  }

  async getLanguages(): Promise<string[]> {
    this.started ??= this.followTheVoices();
    await this.started;
    return [...this.voices.keys()];
  }

  private async followTheVoices(): Promise<void> {
    if (typeof speechSynthesis === 'undefined') return;
    await new Promise<void>((resolve) => {
      const look = () => {
        this.voices = oneVoiceForEachTag(speechSynthesis.getVoices());
        if (this.voices.size > 0) resolve();
      };
      speechSynthesis.addEventListener('voiceschanged', () => {
        look();
        this.voicesChanged.next();
      });
      setTimeout(resolve, voicesComeWithin);
      look();
    });
  }
}

function uttered(utterance: SpeechSynthesisUtterance): Promise<UtteranceEnd> {
  return new Promise((resolve, reject) => {
    utterance.addEventListener('end', () => resolve('completed'));
    utterance.addEventListener('error', ({ error }) => {
      if (error === 'interrupted' || error === 'canceled') resolve('cancelled');
      else reject(new Error(error));
    });
    speechSynthesis.speak(utterance);
  });
}

/** There may be thousands. Only those on the device count: any other is sent the text, which may be private. */
function oneVoiceForEachTag(voices: readonly SpeechSynthesisVoice[]): Map<string, SpeechSynthesisVoice> {
  const chosen = new Map<string, SpeechSynthesisVoice>();
  for (const voice of voices) {
    const tag = voice.lang.replaceAll('_', '-');
    if (tag && voice.localService && (voice.default || !chosen.has(tag))) chosen.set(tag, voice);
  }
  return chosen;
}
