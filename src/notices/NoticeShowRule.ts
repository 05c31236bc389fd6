/*
 * Decides from a notice's dates, style and count of showings whether it may come up now.
 * `noticesDueNow` takes the server's time once, so a whole list is judged at one instant, and
 * `isDue` lets the dates rule out a notice before its style counts.
 */
import { ServerClock } from '../account/requests/ServerClock.ts';
import type { NoticeItemEntity } from './NoticeItemEntity.ts';

type NoticeShowStyle = 'once' | 'times' | 'everyOpen' | 'mustRead';

const styles = new Map<string, NoticeShowStyle>([
  ['times', 'times'],
  ['every_open', 'everyOpen'],
  ['must_read', 'mustRead'],
]);

/**
 * An unknown style falls back to the most sparing one, a single showing.
 */
const styleOf = ({ showStyle }: NoticeItemEntity) => styles.get(showStyle.trim()) ?? 'once';

/** When a notice is put in front of the person. Whether they have read it plays no part. */
export const NoticeShowRule = {
  isDue(notice: NoticeItemEntity, now: number): boolean {
    if (notYet(notice, now) || NoticeShowRule.hasRunOut(notice, now)) return false;
    switch (styleOf(notice)) {
      case 'once':
        return notice.shownCount < 1;
      case 'times':
        // A `showTimes` of 0 or 1 still allows two showings.
        return notice.shownCount < Math.max(notice.showTimes, 2) && !waitingForTheNextShowing(notice, now);
      case 'everyOpen':
      case 'mustRead':
        return true;
    }
  },

  hasRunOut: ({ endsAt }: NoticeItemEntity, now: number): boolean =>
    endsAt !== null && endsAt.getTime() <= now,

  canBeClosed: (notice: NoticeItemEntity): boolean => styleOf(notice) !== 'mustRead',
};

export function noticesDueNow(notices: readonly NoticeItemEntity[]): NoticeItemEntity[] {
  const now = ServerClock.at();
  return notices.filter((notice) => NoticeShowRule.isDue(notice, now));
}

function notYet({ startsAt }: NoticeItemEntity, now: number): boolean {
  return startsAt !== null && startsAt.getTime() > now;
}

/**
 * With `showEveryMinutes` at 30, a showing 10 minutes ago gives 600,000 < 1,800,000, so it waits.
 * `Math.abs` keeps a last showing far in the future from blocking it.
 */
function waitingForTheNextShowing({ showEveryMinutes, lastShownAt }: NoticeItemEntity, now: number): boolean {
  return (
    showEveryMinutes > 0 &&
    lastShownAt !== null &&
    Math.abs(now - ServerClock.at(lastShownAt.getTime())) < showEveryMinutes * 60_000
  );
}
