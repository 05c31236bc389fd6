import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { useValue } from '../ui/useValue.ts';
import { NoticesBloc } from './NoticesBloc.ts';
import { WhatHappenedStore } from './store/WhatHappenedStore.ts';

/** Whether the notices page holds something new: a notice, or something that happened to the account. */
export function useHasUnreadNotices(): boolean {
  const visit = useValue(AccountVisit.current);
  const notices = useValue(NoticesBloc.of(visit).notices) ?? [];
  if (!visit) return false;
  return notices.some(({ read }) => !read) || new WhatHappenedStore(prefs(), visit.scopeId).hasUnseen;
}
