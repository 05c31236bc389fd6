/*
 * Opens the page of a place that a message carries, and ends live shares. For a live share a poll
 * refreshes the thread while the app is resumed, and each new thread state is searched for the
 * message by id, so the page follows the thread and has no request of its own. What runs for the
 * page hangs on one subscription, which ends after the awaited page has closed. Stopping goes
 * through the visit's keeper, and the thread is refreshed only when the stop succeeded.
 */
import { BehaviorSubject, distinctUntilChanged, filter, map, Subscription, scan } from 'rxjs';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { LivePlaceKeeper } from '../../chat/LivePlaceKeeper.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { LivePlace } from '../../messages/LivePlace.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import type { GeoPoint } from '../../places/GeoPoint.ts';
import { openPlace } from '../../places/page/openPlace.tsx';
import type { ShownPlace } from '../../places/page/PlaceScreen.tsx';
import type { ChatThread } from '../thread/ChatThread.ts';
import { sayNotDone } from './sayNotDone.ts';

const looksEvery = 5000;

/** A share goes on moving while its page covers the conversation. */
export async function openPlaceOf(
  thread: ChatThread,
  { id, mine, sender, senderId, hasAvatar, liveLocation }: ChatMessage,
  place: GeoPoint,
): Promise<void> {
  const userId = senderId ?? 0;
  const shown = new BehaviorSubject<ShownPlace>({ ...liveLocation, ...place });
  const whileOpen = new Subscription();
  if (liveLocation) {
    // A message that has left the list, or has no live share any more, gives no news, so the page
    // keeps what it showed last. The seed is not emitted itself; it supplies the point if the
    // first share comes without one.
    const news = thread.state.pipe(
      map(({ messages }) => messages.find((one) => one.id === id)?.liveLocation),
      filter((share) => share !== undefined && share !== null),
      distinctUntilChanged(),
      scan(whereItWasLast, { ...liveLocation, ...place }),
    );
    whileOpen.add(news.subscribe((share) => shown.next(share)));
    const round = () => thread.loading.refreshUnderneath();
    const onlyWhen = () => appLifecycle.value === 'resumed';
    new SteadyPoll({ every: looksEvery, round, onlyWhen, atStart: false }).startFor(whileOpen);
  }
  await openPlace({
    place: shown,
    title: mine ? 'You' : sender,
    senderHandle: mine ? null : DirectoryNames.instance.handleOf(userId),
    senderAvatarUrl: avatarUrlOf({ userId, hasAvatar }),
  });
  whileOpen.unsubscribe();
}

/** A server may keep the place to itself once the share is over. */
function whereItWasLast(before: LivePlace & GeoPoint, share: LivePlace): LivePlace & GeoPoint {
  const { latitude, longitude, sharing, secondsLeft, stopped } = share;
  // One missing coordinate is enough to keep the earlier point. With 47, 11 before and a share of
  // null, null that is no longer sharing, the page stays at 47, 11 but learns that sharing is
  // over.
  if (latitude === null || longitude === null) return { ...before, sharing, secondsLeft, stopped };
  return { ...share, latitude, longitude };
}

export async function stopSharing(thread: ChatThread, { id }: ChatMessage): Promise<void> {
  if (await stopOrSay(thread.visit, [id])) await thread.loading.refresh();
}

/** Also told to somebody who has left the conversation: they must not believe that it stopped when it did not. */
export async function stopOrSay(visit: AccountVisit, messageIds: readonly number[]): Promise<boolean> {
  const keeper = LivePlaceKeeper.of(visit);
  const result = await keeper.stop(messageIds);
  // Asked after the attempt: where the keeper still counts these messages as being stopped, the
  // toast also gets a check that turns true once it no longer does.
  const isNews = keeper.isBeingStopped(messageIds);
  const news = isNews ? { isKnown: () => !keeper.isBeingStopped(messageIds) } : undefined;
  sayNotDone(result, 'That could not be stopped. Try again in a moment.', undefined, news);
  return result.kind === 'ok';
}
