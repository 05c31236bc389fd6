import type { ChatMedia } from './ChatMedia.ts';
import type { ChatMessage } from './ChatMessage.ts';

/** Below the customer API. */
export const picturePath = ({ id }: ChatMessage): string => `/chat/image/${id}`;
export const attachmentPath = ({ id }: ChatMessage): string => `/chat/attachment/${id}`;

export const isVideo = ({ attachment }: ChatMessage): boolean => attachment?.kind === 'video';

export const maySavePicture = ({ canSave, media }: ChatMessage): boolean =>
  canSave && media?.allowSave !== false;

export const mayCapturePicture = ({ canCapture, media }: ChatMessage): boolean =>
  canCapture && media?.allowCapture !== false;

/** It disappears, after a time or after one look. */
export const isProtected = ({ isTimed, media }: ChatMessage): boolean =>
  isTimed || (media !== null && media.protection !== 'normal');

/** Whoever sent it asked for that. */
export const isNotToBeKept = (message: ChatMessage): boolean =>
  isProtected(message) || !message.allowDownload || message.media?.allowSave === false;

/** Whether the app may hold on to a picture or a video after it was shown. */
export const mayBeKept = ({ protection, allowSave, allowCapture, mobileOnly }: ChatMedia): boolean =>
  protection === 'normal' && allowSave && allowCapture && !mobileOnly;

/** Where the small size is the picture itself, fetching it for a bubble would spend the one look. */
export const isSpentByItsBubble = ({ protection, thumbUrl, url }: ChatMedia): boolean =>
  protection !== 'normal' && thumbUrl === url;

/** Where a message's picture or poster is found. Without a record from the server it comes in one size. */
export function mediaOf(message: ChatMessage): ChatMedia {
  if (message.media) return message.media;
  const address = isVideo(message) ? `${attachmentPath(message)}?poster=1` : picturePath(message);
  return {
    // Apart from the ids of the server's records.
    id: -message.id,
    kind: isVideo(message) ? 'video' : 'image',
    name: '',
    width: message.imageWidth,
    height: message.imageHeight,
    durationMs: 0,
    url: address,
    thumbUrl: address,
    smallBytes: 0,
    smallUrl: null,
    posterUrl: null,
    preview: '',
    protection: 'normal',
    allowSave: message.canSave && !message.isTimed,
    allowCapture: message.canCapture,
    mobileOnly: false,
    refused: null,
  };
}
