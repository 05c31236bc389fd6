/*
 * Turns chat messages into tracks and hands the pressed one to the shared player, with the list it
 * belongs to. Messages that give no track are left out on the way.
 */
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { ActiveCustomerEndpoint } from '../../account/servers/ActiveCustomerEndpoint.ts';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isOnTheServer } from '../../messages/isOnTheServer.ts';
import { attachmentPath } from '../../messages/mediaOf.ts';
import type { VoiceTrack } from '../../messages/VoiceTrack.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

/** Plays or pauses a note. Those that follow it among the messages play after it. */
export function playVoiceNote(message: ChatMessage, among: readonly ChatMessage[]): void {
  const track = voiceTrackOf(message);
  if (!track) return;
  // With a text, note 5 and note 7 among the messages, this is 5 and 7. Pressing 5 hands on both,
  // pressing a note 3 that is not among them hands on an empty list.
  const notes = among.map(voiceTrackOf).filter((note) => note !== null);
  // One that was found further back than the list goes plays alone.
  void VoicePlayback.instance.pressed(track, notes.some(({ id }) => id === track.id) ? notes : []);
}

/**
 * Null for whatever can't be played from the server: another kind of attachment, a message that is
 * not there yet, or no base for its address.
 */
function voiceTrackOf(message: ChatMessage): VoiceTrack | null {
  const { id, attachment, mine, sender, senderId, hasAvatar, at } = message;
  if (attachment?.kind !== 'voice' || !isOnTheServer(message)) return null;
  const base = ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(prefs());
  if (!base) return null;
  return {
    id,
    url: base + attachmentPath(message),
    title: mine ? 'You' : sender,
    senderId: senderId ?? 0,
    avatar: avatarUrlOf({ userId: senderId ?? 0, hasAvatar }),
    durationMs: attachment.durationMs,
    mine,
    at,
  };
}
