import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';

/** Names, and what names begin with. No message is in them, and a place only where a server has yet to hear of it. */
const outlastASignOut: readonly PlainKey[] = [
  // What a server has yet to hear.
  'coming_and_going_closed_at',
  'customer_coming_and_going_v1',
  'customer_finder_observations_v1',
  'customer_offline_payload_queue_v1',
  'own_sos_is_on',
  'own_sos_unfinished',
  // Whether somebody knows of it already, so that it is no news when they come back.
  'chat_live_places',
  'chat_opened_up_to_',
  'invite_outcomes_said',
  'newest_seen_decision',
  'said_once_',
  'support_sessions_ended',
  'tts_read_up_to_',
  'tts_said_recently',
  // What they have set up for themselves.
  'calls_on_channel',
  'chat_recent_emoji',
  'prepared_messages_global',
  'whisper',
];

/**
 * After a sign-out the next person may hold the device, and plain settings can be read. So whatever is stored for an
 * account goes, unless it is listed here.
 */
export async function removeWhatWasReceived(
  store: SharedPrefsStorageService,
  scopeId: string,
): Promise<void> {
  await store.reload();
  const stays = (key: PlainKey) => outlastASignOut.some((name) => key.startsWith(name));
  await store.removeKeys(store.keys().filter((key) => key.endsWith(`::${scopeId}`) && !stays(key)));
}
