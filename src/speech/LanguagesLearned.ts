/*
 * Keeps the engine's last answer about its languages as one JSON record in the store, together
 * with the time of writing. Both getters parse that record anew at each read, so no copy in memory
 * can fall behind. Age is judged apart from the list: a stale list can still be read.
 */
import { ago } from '../host/ago.ts';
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

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  get whatItSaidIsStillFresh(): boolean {
    const at = parseIsoDate(textForm(readObject(this.stored)?.at));
    // A missing or unreadable date counts as stale.
    return at !== null && ago(at) < freshFor;
  }

  get whatItSaidLastTime(): SpokenLanguage[] {
    const { stored } = this;
    // Without a `languages` field the stored value itself is read as the list.
    return readList(readObject(stored)?.languages ?? stored).flatMap((value) => {
      const json = readObject(value) ?? {};
      const tag = textForm(json.tag);
      const state = spokenLanguageStates.find((name) => name === json.state) ?? 'unknown';
      return tag.trim() ? { tag, state } : [];
    });
  }

  async rememberWhatItSaid(languages: readonly SpokenLanguage[]): Promise<void> {
    // A failed write is swallowed, so callers need not handle a rejection.
    await this.store
      .setStringValue(storageKey, JSON.stringify({ at: new Date(), languages }))
      .catch(() => {});
  }

  private get stored(): unknown {
    return readJson(this.store.getStringValue(storageKey));
  }
}
