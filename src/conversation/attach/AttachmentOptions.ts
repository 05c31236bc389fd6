/*
 * Turns an account's rights into two answers: which kinds of attachment it may be offered, and,
 * for a single kind, the sentence that says why it is refused. The first goes by the stored
 * account's rights unless a caller passes others, while the second asks mayBeSent.
 */
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { mayBeSent } from '../../chat/uploads/whyItMayNotGo.ts';
import type { ChatAttachmentKind } from '../../messages/ChatAttachment.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

/** What an account may attach. */
export interface AttachmentOptions {
  readonly pictures: boolean;
  readonly videos: boolean;
  readonly files: boolean;
  readonly camera: boolean;
  readonly cards: boolean;
  readonly places: boolean;
  readonly livePlaces: boolean;
}

export function attachmentOptions({ allows } = AppPermissions.of(prefs())): AttachmentOptions {
  // Cards and places need the right to write as well: without it, all three are false, whatever
  // their own rights say.
  const mayWrite = allows('chat_send_text');
  return {
    pictures: allows('send_image'),
    videos: allows('send_video'),
    files: allows('send_file'),
    camera: allows('send_camera') && allows('send_image'),
    cards: allows('send_contact') && mayWrite,
    places: allows('send_location') && mayWrite,
    livePlaces: allows('send_live_location') && mayWrite,
  };
}

/**
 * Looks at every field, so an option added later counts without a change here.
 */
export const canAttachAnything = (options: AttachmentOptions): boolean =>
  Object.values(options).some(Boolean);

const kinds: Record<ChatAttachmentKind, string> = {
  image: 'pictures',
  video: 'videos',
  file: 'files',
  voice: 'voice messages',
};

export const turnedOff = (what: string): string => `${what} is turned off for your account.`;

/** Null for a kind that the account may send. */
export function whyItMayNotBeSent(kind: ChatAttachmentKind): string | null {
  return mayBeSent(kind) ? null : turnedOff(`Sending ${kinds[kind]}`);
}
