/*
 * Fills an in-memory store with one value per key for one scope and for two look-alike owners,
 * clears the first scope, and compares the keys that are left.
 */
import { expect, it } from 'vitest';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { removeWhatWasReceived } from './removeWhatWasReceived.ts';

it('leaves no words and no place behind, and keeps what a server has yet to hear', async () => {
  const store = await memoryPrefs();
  const scope = 'harbour::amara';
  const goes: PlainKey[] = [
    'tts_not_read_aloud',
    'kept_decisions',
    'coming_and_going_last_lat',
    'chat_unsent_7',
  ];
  // The first and last of these match a listed name in full, the middle one by its beginning,
  // 'said_once_'.
  const stays: PlainKey[] = ['own_sos_unfinished', 'said_once_private_7', 'prepared_messages_global'];
  const of = (keys: readonly PlainKey[], owner: string) => keys.map((key): PlainKey => `${key}::${owner}`);
  // Each look-alike shares one half of the scope, so a match on less than the whole suffix would
  // show.
  const others: PlainKey[] = ['sounds', ...of(goes, 'harbour::mei'), ...of(goes, 'airport::amara')];
  for (const key of [...of([...goes, ...stays], scope), ...others]) await store.setStringValue(key, 'x');
  await removeWhatWasReceived(store, scope);
  expect(store.keys().sort()).toEqual([...of(stays, scope), ...others].sort());
});
