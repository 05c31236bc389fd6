import { hasSmall } from '../../messages/ChatMedia.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { attachmentPath, mayBeKept } from '../../messages/mediaOf.ts';
import type { WantedVideo } from './KeptVideos.ts';
import { VideoQuality } from './VideoQuality.ts';
import type { VideoSize } from './VideoState.ts';

/** A copy of a message's video; by default the one that the person's choice and the connection call for. */
export function wantedVideoOf(message: ChatMessage, size: VideoSize = sizeFor(message)): WantedVideo {
  const { id, media, attachment, isTimed } = message;
  const small = size === 'small' && media && hasSmall(media) ? media : null;
  return {
    messageId: id,
    size,
    address: small?.smallUrl || media?.url || attachmentPath(message),
    bytes: small?.smallBytes ?? attachment?.bytes ?? 0,
    keep: !isTimed && (!media || mayBeKept(media)),
  };
}

const sizeFor = ({ media }: ChatMessage) => VideoQuality.instance.sizeFor(media !== null && hasSmall(media));
