import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

type Store = Pick<SharedPrefsStorageService, 'getStringValue' | 'setStringValue'>;

/** The id of the channel that the person is on; empty when they are on none. Where the dial stands is another matter. */
export function joinedChannelId(store: Pick<Store, 'getStringValue'>): string {
  return store.getStringValue('room_name')?.trim() ?? '';
}

/**
 * Nothing else writes it. Earlier versions of the app write only the first of the two keys, and remove it where nobody is
 * on a channel.
 */
export function noteJoinedChannel(store: Store, id: string): void {
  for (const key of ['room_name', 'room_name_noted'] as const) {
    if (id !== store.getStringValue(key)) void store.setStringValue(key, id);
  }
}

/** False once an earlier version has run since, which may have taken them elsewhere. A sign-out removes both keys. */
export function isJoinedChannelAsNoted(store: Pick<Store, 'getStringValue'>): boolean {
  return store.getStringValue('room_name_noted') === store.getStringValue('room_name');
}
