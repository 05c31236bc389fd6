import { Subject } from 'rxjs';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { bareNoticeId } from '../messages/bareNoticeId.ts';

type WhoSaysSo = 'operator' | 'list';

const remembered = 200;
/** By their bare ids, the oldest first. Another server has other notices under the same ids. */
const overOf = perVisit(() => new Map<string, WhoSaysSo>());
const over = () => overOf(AccountVisit.current.value);

/**
 * The notices that are over: an operator has ended them, or the server's list no longer has them. Whoever tells of a
 * notice asks here just before, and looks again at `latest`.
 */
export const ANoticeThatWasStopped = {
  latest: new Subject<string>(),

  heard(uniqueId: string, from: WhoSaysSo = 'operator'): void {
    const id = bareNoticeId(uniqueId);
    if (!id) return;
    const notices = over();
    const before = notices.get(id);
    notices.delete(id);
    notices.set(id, before === 'operator' ? before : from);
    for (const old of [...notices.keys()].slice(0, -remembered)) notices.delete(old);
    ANoticeThatWasStopped.latest.next(uniqueId.trim());
  },

  wasStopped: (uniqueId: string): boolean => over().has(bareNoticeId(uniqueId)),

  /** An alert is newer than the list, but may be older than the operator's word. */
  isTooLateFor: (noticeId: string): boolean => over().get(bareNoticeId(noticeId)) === 'operator',

  get all(): readonly string[] {
    return [...over().keys()];
  },

  /** Something newer tells of them. */
  areBack(ids: readonly string[]): void {
    for (const id of ids) over().delete(bareNoticeId(id));
  },
};
