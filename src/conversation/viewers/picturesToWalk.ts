import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isProtected, mayCapturePicture } from '../../messages/mediaOf.ts';

/** The pager fetches its neighbours unseen and has no secure screen, so what would mind that opens alone. */
export function picturesToWalk(messages: readonly ChatMessage[]): ChatMessage[] {
  return messages.filter(
    (one) => one.hasImage && !one.deleted && !one.photoExpired && !isProtected(one) && mayCapturePicture(one),
  );
}
