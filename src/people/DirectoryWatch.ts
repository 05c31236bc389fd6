import { debounceTime, filter, merge, skip } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { LiveStateService } from '../channel/live/LiveStateService.ts';
import { GroupChats } from '../chat/GroupChats.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { quietly } from '../network/quietly.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerMembersService } from './CustomerMembersService.ts';

/** A burst of changes makes one fetch, this long after its last. */
const settle = 400;

/** Keeps an account's directory fresh without a screen. After a failure the next occasion tries again. */
export const DirectoryWatch = {
  start(visit: AccountVisit, store: SharedPrefsStorageService, live: LiveStateService['changes']): void {
    if (visit.isOver) return;
    const refresh = () => void quietly(() => new CustomerMembersService(store).fetch());
    const changed = live.pipe(
      filter(({ action }) => action === 'accountUpdated' || action === 'membersUpdated'),
    );
    const cameBack = appLifecycle.pipe(
      skip(1),
      filter((state) => state === 'resumed'),
    );
    visit.add(merge(changed, cameBack).pipe(debounceTime(settle)).subscribe(refresh));
    visit.add(cameBack.subscribe(() => void GroupChats.of(visit).ensureFresh()));
    refresh();
  },
};
