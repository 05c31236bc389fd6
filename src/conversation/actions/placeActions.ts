import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { notDone } from '../../chat/ChatResult.ts';
import { LivePlaceKeeper } from '../../chat/LivePlaceKeeper.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { DirectoryNames } from '../../people/DirectoryNames.ts';
import type { GeoPoint } from '../../places/GeoPoint.ts';
import { openPlace } from '../../places/page/openPlace.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

export function openPlaceOf(
  { mine, sender, senderId, hasAvatar, liveLocation }: ChatMessage,
  place: GeoPoint,
): void {
  const userId = senderId ?? 0;
  void openPlace({
    place,
    live: liveLocation !== null,
    title: mine ? 'You' : sender,
    senderHandle: mine ? null : DirectoryNames.instance.handleOf(userId),
    senderAvatarUrl: avatarUrlOf({ userId, hasAvatar }),
  });
}

export async function stopSharing(thread: ChatThread, { id }: ChatMessage): Promise<void> {
  if (await stopOrSay(thread.visit, [id])) await thread.loading.refresh();
}

/** Also told to somebody who has left the conversation: they must not believe that it stopped when it did not. */
export async function stopOrSay(visit: AccountVisit, messageIds: readonly number[]): Promise<boolean> {
  const result = await LivePlaceKeeper.of(visit).stop(messageIds);
  if (result.kind !== 'ok' && result.kind !== 'dropped') {
    const words = notDone(result, 'That could not be stopped. Try again in a moment.');
    AppNotifications.instance.warning(words, { icon: ErrorIcon });
  }
  return result.kind === 'ok';
}
