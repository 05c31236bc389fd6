import { debounceTime, filter, merge } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { LiveStateService } from '../channel/live/LiveStateService.ts';
import { GroupChats } from '../chat/GroupChats.ts';
import { appCameBack } from '../host/appLifecycle.ts';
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
    visit.add(merge(changed, appCameBack).pipe(debounceTime(settle)).subscribe(refresh));
    visit.add(appCameBack.subscribe(() => void GroupChats.of(visit).ensureFresh()));
    refresh();
  },
};
