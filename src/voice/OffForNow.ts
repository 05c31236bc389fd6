import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { ago } from '../host/ago.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

type Sound = 'speaker_cut' | 'notices_silenced';

/** A shift. Whoever has forgotten it hears their colleagues in the next one. */
const holdsFor = 8 * 3_600_000;

const keyOf = (store: SharedPrefsStorageService, sound: Sound) =>
  CustomerAccountScope.scopedKey(sound, CustomerAccountScope.databaseScopeId(store));

/** What somebody turns off for the moment. A phone may end the page at any time, and nobody else has chosen it. */
export const OffForNow = {
  holds: (store: SharedPrefsStorageService, sound: Sound): boolean =>
    ago(store.getIntValue(keyOf(store, sound), Number.NEGATIVE_INFINITY)) < holdsFor,

  turn: (store: SharedPrefsStorageService, sound: Sound, isOff: boolean): Promise<void> =>
    isOff ? store.setIntValue(keyOf(store, sound), Date.now()) : store.removeKey(keyOf(store, sound)),
};
