import { debounceTime, filter, merge } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { LiveStateService } from '../channel/live/LiveStateService.ts';
import type { Participant } from '../channel/records/Participant.ts';
import type { SocketRepository } from '../channel/SocketRepository.ts';
import { GroupChats } from '../chat/GroupChats.ts';
import { appCameBack } from '../host/appLifecycle.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { quietly } from '../network/quietly.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerMembersService } from './CustomerMembersService.ts';

/** A burst of changes makes one fetch, this long after its last. */
const settle = 400;

/** Keeps an account's directory fresh without a screen. After a failure the next occasion tries again. */
export const DirectoryWatch = {
  start(
    visit: AccountVisit,
    store: SharedPrefsStorageService,
    live: LiveStateService['changes'],
    onTheChannel: SocketRepository['participantsUpdates'],
  ): void {
    if (visit.isOver) return;
    const refresh = () => void quietly(() => new CustomerMembersService(store).fetch());
    const changed = live.pipe(
      filter(({ action }) => action === 'accountUpdated' || action === 'membersUpdated'),
    );
    const strangers = onTheChannel.pipe(filter(hasStrangers()));
    visit.add(merge(changed, strangers, appCameBack).pipe(debounceTime(settle)).subscribe(refresh));
    visit.add(appCameBack.subscribe(() => void GroupChats.of(visit).ensureFresh()));
    refresh();
  },
};

/** Whether somebody is there whom the directory has not named, such as a guest. Some it never names: each counts once. */
function hasStrangers() {
  const met = new Set<number>();
  return (participants: readonly Participant[]): boolean => {
    const before = met.size;
    for (const { userId } of participants)
      if (userId !== null && !DirectoryNames.instance.nameOf(userId)) met.add(userId);
    return met.size > before;
  };
}
