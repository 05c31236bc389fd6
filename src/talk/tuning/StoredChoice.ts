import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { isJoinedChannelAsNoted, joinedChannelId } from '../../channel/joinedChannelId.ts';
import type { NamedChannel } from '../../channel/NamedChannel.ts';
import { readJson, readObject, readText } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** What an account has chosen, for a page that begins anew, also after a kill in a call. */
export const StoredChoice = {
  /** Earlier versions of the app keep none. Where one has run since, they belong where it has left them. */
  read(store: SharedPrefsStorageService, scopeId: string): NamedChannel | null {
    if (!isJoinedChannelAsNoted(store)) {
      const room = joinedChannelId(store);
      return room ? { id: room, name: store.getStringValue('active_channel_name')?.trim() || room } : null;
    }
    const stored = readObject(readJson(store.getStringValue(keyOf(scopeId))));
    const [id, name] = [readText(stored?.id), readText(stored?.name)];
    return id && name ? { id, name } : null;
  },

  keep(store: SharedPrefsStorageService, scopeId: string, choice: NamedChannel | null): void {
    const text = choice && JSON.stringify(choice);
    const key = keyOf(scopeId);
    if (text === store.getStringValue(key)) return;
    void (text ? store.setStringValue(key, text) : store.removeKey(key));
  },
};

const keyOf = (scopeId: string) => CustomerAccountScope.scopedKey('chosen_channel', scopeId);
