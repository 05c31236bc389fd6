import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** The id of the channel that the person is on; empty when they are on none. Where the dial stands is another matter. */
export function joinedChannelId(store: Pick<SharedPrefsStorageService, 'getStringValue'>): string {
  return store.getStringValue('room_name')?.trim() ?? '';
}
