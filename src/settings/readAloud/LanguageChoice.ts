import { BehaviorSubject } from 'rxjs';
import { withHyphens } from '../../host/speech/deviceTagFor.ts';
import { quietly } from '../../network/quietly.ts';
import type { SpokenLanguage } from '../../speech/engine/SpokenLanguage.ts';
import type { TtsService } from '../../speech/TtsService.ts';
import { testPhrase } from './testPhrase.ts';

export interface LanguageChoiceState {
  readonly languages: readonly SpokenLanguage[];
  readonly loading: boolean;
  readonly error: string | null;
  /** A language that was picked, and that the device can't speak yet. */
  readonly help: SpokenLanguage | null;
}

const english = ['en-US', 'en-GB', 'en-IN', 'en'];
const noVoices = 'This device has no voices to read with.';

/** The languages that the device offers, and the picking of one, for one visit of the page. */
export class LanguageChoice {
  readonly state: BehaviorSubject<LanguageChoiceState>;
  private readonly tts: TtsService;

  constructor(tts: TtsService) {
    this.tts = tts;
    const languages = tts.languagesLearned.whatItSaidLastTime;
    this.state = new BehaviorSubject<LanguageChoiceState>({
      languages,
      loading: languages.length === 0,
      error: null,
      help: null,
    });
  }

  /** The stored language, if the device can speak it. */
  get chosen(): string | null {
    const tag = withHyphens(this.tts.settings.language ?? '');
    return this.find(tag)?.state === 'ready' ? tag : null;
  }

  /** Where listing takes seconds, a recent list will do. */
  async ensureReady({ listingIsSlow }: { listingIsSlow: boolean }): Promise<void> {
    if (listingIsSlow && this.chosen && this.tts.languagesLearned.whatItSaidIsStillFresh) return;
    await this.list();
  }

  async list(): Promise<void> {
    this.update({ loading: this.state.value.languages.length === 0, error: null });
    try {
      const languages = await this.tts.listLanguages();
      this.update({ languages });
      const ready = languages.filter(({ state }) => state === 'ready').map(({ tag }) => tag);
      const usable = this.chosen ?? ready.find((tag) => english.includes(tag)) ?? ready[0];
      if (usable) await this.tts.output.setLanguage(usable);
      else this.update({ error: noVoices });
      if (usable || languages.length === 0) this.dismissHelp();
    } catch {
      this.update({ languages: [], error: 'The voices on this device could not be read.' });
    }
    this.update({ loading: false });
  }

  async pick(wanted: string): Promise<void> {
    const tag = withHyphens(wanted);
    const before = this.chosen;
    if (tag === before && !this.state.value.help) return;
    this.update({ loading: true, error: null });
    try {
      const answer = await this.tts.output.setLanguage(tag);
      const languages = this.state.value.languages.map((one) => (one.tag === answer.tag ? answer : one));
      this.update({ languages, help: answer.state === 'ready' ? null : answer });
    } catch {
      if (before) await quietly(() => this.tts.output.setLanguage(before));
      this.update({ help: { tag, state: 'unknown' } });
    }
    this.update({ loading: false });
    // It may wait long for its turn on a busy channel, so the page does not wait for it.
    if (!this.state.value.help) void this.tts.speak(testPhrase(tag, 'This is how messages will sound.'));
  }

  /** After a visit to the device's voices. Gives the language that needed help, if it is the chosen one now. */
  async refresh(): Promise<string | null> {
    const wanted = this.state.value.help;
    this.tts.output.voicesMayHaveChanged();
    await this.list();
    if (!wanted) return null;
    const now = this.find(wanted.tag) ?? wanted;
    if (now.state === 'ready') await this.pick(now.tag);
    else this.update({ help: now });
    return this.chosen === wanted.tag ? wanted.tag : null;
  }

  dismissHelp(): void {
    this.update({ help: null });
  }

  private find(tag: string): SpokenLanguage | undefined {
    return this.state.value.languages.find((language) => language.tag === tag);
  }

  private update(change: Partial<LanguageChoiceState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}
