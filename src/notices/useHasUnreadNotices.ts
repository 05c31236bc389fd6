import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { useValue } from '../ui/useValue.ts';
import { AccountEvents } from './AccountEvents.ts';
import { NoticesBloc } from './NoticesBloc.ts';

/** Whether the notices page holds something new: a notice, or something that happened to the account. */
export function useHasUnreadNotices(): boolean {
  const visit = useValue(AccountVisit.current);
  const notices = useValue(NoticesBloc.of(visit).notices) ?? [];
  const hasUnseenEvents = useValue(AccountEvents.of(visit).hasUnseen);
  return visit !== null && (hasUnseenEvents || notices.some(({ read }) => !read));
}
