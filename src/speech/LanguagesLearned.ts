import { readJson, readList, readObject } from '../host/readers.ts';
import { textForm } from '../network/contractReaders.ts';
import { parseIsoDate } from '../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { type SpokenLanguage, spokenLanguageStates } from './engine/SpokenLanguage.ts';

const storageKey = 'tts_languages_learned';
const freshFor = 12 * 3_600_000;

/** The languages that the engine offered when it was last asked, which takes a phone seconds. */
export class LanguagesLearned {
  private readonly store: SharedPrefsStorageService;
  private readonly now: () => Date;

  constructor(store: SharedPrefsStorageService, now: () => Date) {
    this.store = store;
    this.now = now;
  }

  get whatItSaidIsStillFresh(): boolean {
    const at = parseIsoDate(textForm(readObject(this.stored)?.at));
    return at !== null && Math.abs(this.now().getTime() - at.getTime()) < freshFor;
  }

  get whatItSaidLastTime(): SpokenLanguage[] {
    const { stored } = this;
    return readList(readObject(stored)?.languages ?? stored).flatMap((value) => {
      const json = readObject(value) ?? {};
      const tag = textForm(json.tag);
      const state = spokenLanguageStates.find((name) => name === json.state) ?? 'unknown';
      return tag.trim() ? { tag, state } : [];
    });
  }

  async rememberWhatItSaid(languages: readonly SpokenLanguage[]): Promise<void> {
    await this.store
      .setStringValue(storageKey, JSON.stringify({ at: this.now(), languages }))
      .catch(() => {});
  }

  private get stored(): unknown {
    return readJson(this.store.getStringValue(storageKey));
  }
}
