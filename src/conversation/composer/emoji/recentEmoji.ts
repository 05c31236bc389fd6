/*
 * Remembers recently used emoji in the preferences, under a key worked out at each call.
 */
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { prefs } from '../../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../../storage/StoredKey.ts';

const most = 32;
const key = (): PlainKey => `chat_recent_emoji::${AccountVisit.current.value?.scopeId}`;

/** The emoji that this account has used, the latest first. */
export const recentEmoji = {
  read: (): string[] => prefs().getStringListValue(key()),

  // An emoji used again moves to the front instead of standing there twice; a 33rd drops the
  // oldest.
  note(emoji: string): void {
    const others = recentEmoji.read().filter((other) => other !== emoji);
    void prefs().setStringList(key(), [emoji, ...others].slice(0, most));
  },
};
