import { concat, defer, filter, ignoreElements, Subscription, throttle, timer } from 'rxjs';
import type { LiveStateChange } from '../account/LiveStateChange.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { optionalInt, optionalString } from '../network/contractReaders.ts';
import { getIt } from '../services.ts';

/** Whose events count: one conversation's, or those of all private ones. */
type Followed = ConversationId | { readonly scope: 'private' };

/** Between two loads, so that a busy conversation does not ask without a pause. */
const pause = 400;

/**
 * Loads when the server says that messages were written, changed or read, ahead of the next poll.
 * All events that come during a load and its pause lead to one more load.
 */
export function loadOnChatEvents(followed: Followed, load: () => Promise<unknown>): Subscription {
  if (!getIt.has(LiveStateService)) return Subscription.EMPTY;
  const loadAndPause = () => concat(defer(load).pipe(ignoreElements()), timer(pause));
  return getIt
    .get(LiveStateService)
    .changes.pipe(
      filter((change) => mayConcern(followed, change)),
      throttle(loadAndPause, { trailing: true }),
    )
    .subscribe();
}

/** An event need not say where it happened: only one that names another conversation is passed over. */
function mayConcern(followed: Followed, { action, event, channelId }: LiveStateChange): boolean {
  if (action === 'refillNeeded') return true;
  if (action !== 'messageArrived' && action !== 'readStateMoved') return false;
  if ((optionalString(event.data, 'scope') ?? followed.scope) !== followed.scope) return false;
  if (followed.scope === 'channel') return (channelId ?? followed.channelId) === followed.channelId;
  if (followed.scope !== 'group') return true;
  return (optionalInt(event.data, 'group_id') ?? followed.groupId) === followed.groupId;
}
