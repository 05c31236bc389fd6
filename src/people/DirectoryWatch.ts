import { concatMap, filter, merge, startWith, tap, throttle, timer } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import type { LiveStateService } from '../channel/live/LiveStateService.ts';
import type { SocketRepository } from '../channel/SocketRepository.ts';
import { GroupChats } from '../chat/GroupChats.ts';
import { ago } from '../host/ago.ts';
import { appCameBack } from '../host/appLifecycle.ts';
import { onceQuietFor } from '../host/onceQuietFor.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerMembersService, largestPage, MembersMenuClosed } from './CustomerMembersService.ts';

type Channel = Pick<SocketRepository, 'participants' | 'participantsUpdates' | 'joinedRoom'>;

/** A burst of changes makes one fetch, this long after its last. */
const settle = 400;
/** For as long, a guest may stand there like a colleague. */
const longestPause = 30_000;

/**
 * Keeps an account's directory fresh without a screen. It is due when something about its people has changed, and when
 * somebody is on the channel whom it doesn't name yet, such as a guest. While more and more come, as when a shift
 * begins, the pauses grow.
 */
export const DirectoryWatch = {
  start(
    visit: AccountVisit,
    store: SharedPrefsStorageService,
    live: LiveStateService['changes'],
    channel: Channel,
  ): void {
    if (visit.isOver) return;
    const strangers = new Strangers(store, channel);
    let hasChanged = true;
    const isDue = () => hasChanged || strangers.yetToAskFor.length > 0;
    /** What could not be had stays due, and the next occasion tries again. */
    const refresh = async () => {
      if (!isDue()) return;
      hasChanged = false;
      const asked = strangers.yetToAskFor;
      // The more colleagues it names, the fewer are strangers when they come.
      const size = asked.length > 0 ? largestPage : undefined;
      const isAnswered = await new CustomerMembersService(store).fetch(size).then(
        (directory) => directory !== null,
        (error) => error instanceof MembersMenuClosed,
      );
      if (isAnswered) strangers.wereAskedFor(asked);
      else hasChanged = true;
    };

    const news = live.pipe(
      filter(({ action }) => action === 'accountUpdated' || action === 'membersUpdated'),
    );
    const changes = merge(news, appCameBack).pipe(
      tap(() => (hasChanged = true)),
      onceQuietFor(settle),
    );
    // The server names those on the channel only to whoever is there.
    const newcomers = merge(channel.participantsUpdates, channel.joinedRoom).pipe(
      filter(isDue),
      onceQuietFor(settle),
      throttle(growingPauses(), { leading: true, trailing: true }),
    );
    // An answer that is under way may not name those who have come since.
    const fetching = merge(changes, newcomers).pipe(startWith(null), concatMap(refresh));
    visit.add(fetching.subscribe());
    visit.add(appCameBack.subscribe(() => void GroupChats.of(visit).ensureFresh()));
  },
};

function growingPauses() {
  let [pause, last] = [settle, 0];
  return () => {
    pause = ago(last) > 2 * longestPause ? settle : Math.min(3 * pause, longestPause);
    last = Date.now();
    return timer(pause);
  };
}

/** Those on the channel whom the directory has not named. Some it never names: each is asked for once there. */
class Strangers {
  private readonly store: SharedPrefsStorageService;
  private readonly channel: Channel;
  private readonly asked = new Set<string>();

  constructor(store: SharedPrefsStorageService, channel: Channel) {
    this.store = store;
    this.channel = channel;
  }

  get yetToAskFor(): string[] {
    const id = joinedChannelId(this.store);
    if (!id) return [];
    return this.channel.participants
      .filter(({ userId }) => userId !== null && !DirectoryNames.instance.nameOf(userId))
      .map(({ userId }) => `${id}|${userId}`)
      .filter((one) => !this.asked.has(one));
  }

  wereAskedFor(strangers: readonly string[]): void {
    for (const one of strangers) this.asked.add(one);
  }
}
