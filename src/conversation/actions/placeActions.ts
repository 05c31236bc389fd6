import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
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

/** Also for somebody who has left the conversation meanwhile: they must not believe that it stopped when it did not. */
export async function stopSharing(thread: ChatThread, { id }: ChatMessage): Promise<void> {
  const { kind } = await thread.chat.stopSharing(id);
  if (kind === 'ok') {
    LivePlaceKeeper.of(thread.visit).stopKeeping(id);
    await thread.loading.refresh();
  } else if (kind !== 'dropped') {
    AppNotifications.instance.warning('That could not be stopped. Try again in a moment.', {
      icon: ErrorIcon,
    });
  }
}
