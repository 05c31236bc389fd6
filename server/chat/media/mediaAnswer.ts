/*
 * Works out what one reader is told of a message's file and whether they may fetch it. `expiryFor`
 * derives a deadline from the openings noted on the upload, `whyNotServed` turns that and the
 * upload's protection into a refusal or undefined, and `mediaAnswer` describes the file
 * accordingly. The openings themselves are written by the route that serves files, so an answer
 * can change from one request to the next.
 */
import type { RefusalCode } from '../../Refusal.ts';
import type { Chatter } from '../Chatter.ts';
import type { Message } from '../records.ts';
import type { Upload } from './records.ts';
import { disappears, isForPhonesOnly, mayBeKept } from './uploadsKept.ts';

/** A receiver's time runs from their own opening, the sender's from the first of anybody. */
function expiryFor(
  { person }: Chatter,
  { senderId }: Message,
  { ttlSeconds, openedAt }: Upload,
): Date | null {
  const openings = senderId === person.id ? Object.values(openedAt) : [openedAt[person.id] ?? []].flat();
  // Without openings `Math.min` would give Infinity and so an invalid date.
  if (!ttlSeconds || openings.length === 0) return null;
  // With 60 seconds and openings at 12:00:10 and 12:00:40, the second receiver has until 12:01:40,
  // the sender until 12:01:10.
  return new Date(Math.min(...openings.map(Number)) + ttlSeconds * 1000);
}

/** Why this reader does not get the file, if they don't. */
export function whyNotServed(chatter: Chatter, message: Message, upload: Upload): RefusalCode | undefined {
  const expiry = expiryFor(chatter, message, upload);
  // Stands before the sender's exemption, so an expired file is gone for its sender too, while the
  // two rules further down bind receivers alone.
  if (expiry && expiry.getTime() <= Date.now()) return 'customer_chat_media_expired';
  if (message.senderId === chatter.person.id) return undefined;
  if (upload.viewOnce && upload.openedAt[chatter.person.id]) return 'customer_chat_media_already_opened';
  return chatter.inABrowser && isForPhonesOnly(upload) ? 'customer_chat_media_not_on_web' : undefined;
}

/** What a message says of its file to one reader. */
export function mediaAnswer(chatter: Chatter, message: Message, upload: Upload) {
  const { kind, mime, bytes, name, width, height, durationMs, levels, poster, ttlSeconds } = upload;
  const refused = whyNotServed(chatter, message, upload);
  const hasExpired = refused === 'customer_chat_media_expired';
  const facts = { kind, name, width, height, duration_ms: durationMs };
  // Spreading `false` adds nothing, so a voice note or plain file gets just the common part, a
  // video `media` as well, and a picture both blocks. `has_image` turns false on expiry alone;
  // other refusals show in `media.refused`.
  return {
    group_key: message.groupKey,
    can_save: mayBeKept(upload),
    can_capture: upload.allowCapture,
    allow_download: upload.allowSave,
    allow_screenshot: upload.allowCapture,
    attachment: {
      ...facts,
      mime,
      bytes: bytes.length,
      levels,
      has_poster: poster !== null,
      can_download: mayBeKept(upload),
    },
    ...((kind === 'image' || kind === 'video') && { media: { ...facts, ...mediaOf(upload), refused } }),
    ...(kind === 'image' && {
      has_image: !hasExpired,
      image_w: width,
      image_h: height,
      is_timed: ttlSeconds > 0,
      photo_ttl_seconds: ttlSeconds,
      photo_expires_at: expiryFor(chatter, message, upload),
      photo_expired: hasExpired,
    }),
  };
}

/** The addresses lie below the customer API. */
function mediaOf(upload: Upload) {
  const { id, kind, poster, small, preview, viewOnce } = upload;
  const address = (size: string) => `/chat/media/${id}/${size}`;
  // A thumbnail of a video is made from its poster, so without one there is no address to give.
  return {
    id,
    url: address('original'),
    thumb_url: kind === 'image' || poster ? address('thumb') : '',
    poster_url: poster && address('poster'),
    small_url: small && address('small'),
    small_bytes: small?.length ?? 0,
    preview,
    protection: disappears(upload) ? (viewOnce ? 'view_once' : 'expires_on_open') : 'normal',
    allow_save: mayBeKept(upload),
    allow_capture: upload.allowCapture,
    mobile_only: isForPhonesOnly(upload),
  };
}
