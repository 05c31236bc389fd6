import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';

const mostKept = 100;

/** What became of an invitation is said once, whether the watch or the live line learns of it first. */
export const InviteOutcomeSaid = {
  firstTime(invitationId: number, status: string, store = prefs()): boolean {
    if (invitationId < 1) return true;
    const key: PlainKey = `invite_outcomes_said::${CustomerAccountScope.databaseScopeId(store)}`;
    const said = store.getStringListValue(key);
    const entry = `${invitationId}:${status}`;
    if (said.includes(entry)) return false;
    void store.setStringList(key, [...said, entry].slice(-mostKept));
    return true;
  },
};
