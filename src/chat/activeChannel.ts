import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** The id of the channel that the person is on; empty when they are on none. */
export function activeChannel(store: SharedPrefsStorageService): string {
  if (!store.getStringValue('room_name')?.trim()) return '';
  return store.getStringValue('active_channel_id')?.trim() ?? '';
}
