/*
 * Turns notices and account events into entries of one shape and merges them into a single list.
 * Both kinds are mapped first, then repeats are dropped by key and by wording, and what is left is
 * sorted with undated entries last. The mapping also settles the title, the origin and the
 * severity, so that later code need not know which kind an entry came from.
 */
import type { AccountEvent } from '../../account/profile/AccountEvent.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';

/** A notice, a decision about the account, a right given or taken, or something about a report. */
type HappenedFrom = 'news' | 'decision' | 'right' | 'answer';

export interface WhatHappened {
  readonly key: string;
  readonly title: string;
  readonly body: string;
  readonly origin: HappenedFrom;
  readonly time: Date | null;
  readonly severity: string;
  readonly unread: boolean;
  readonly sender: string;
  readonly notice: NoticeItemEntity | null;
}

/** The newest first. An event that only repeats a notice or another event is left out. */
export function oneList(
  events: readonly AccountEvent[],
  notices: readonly NoticeItemEntity[],
): readonly WhatHappened[] {
  const entries = new Map<string, WhatHappened>();
  const told = new Set<string>();
  // Notices go first, so that their words are already in `told` when an event repeats them. In the
  // other order, both would be listed.
  for (const entry of [...notices.map(ofNotice), ...events.map(ofEvent)]) {
    // An entry without a time has no words to compare, and is dropped only for a key that is
    // already there.
    const words = entry.time && `${entry.title}|${entry.body}|${entry.time.getTime()}`;
    // A notice is never left out: unread, it would keep the news mark on with nothing to read.
    if (entries.has(entry.key) || (words && !entry.notice && told.has(words))) continue;
    entries.set(entry.key, entry);
    if (words) told.add(words);
  }
  return [...entries.values()].sort(newestFirst);
}

/**
 * An answer can be opened whatever its length. Others need more than 150 characters after
 * trimming, so exactly 150 is not enough.
 */
export function worthOpening({ origin, body }: WhatHappened): boolean {
  return origin === 'answer' || body.trim().length > 150;
}

function newestFirst(a: WhatHappened, b: WhatHappened): number {
  // Keys are unique by now, so two entries never tie. At equal times the higher key comes first,
  // while two undated entries go by ascending key.
  const byKey = a.key < b.key ? -1 : 1;
  if (a.time && b.time) return b.time.getTime() - a.time.getTime() || -byKey;
  if (a.time) return -1;
  return b.time ? 1 : byKey;
}

function ofNotice(notice: NoticeItemEntity): WhatHappened {
  return {
    key: `news:${notice.uniqueId}`,
    title: notice.title,
    body: notice.description,
    origin: 'news',
    time: notice.receivedAt ?? notice.startsAt,
    severity: notice.severity,
    unread: !notice.read,
    sender: '',
    notice,
  };
}

const titles = new Map([
  ['rank', 'Your rank changed'],
  ['team_rank', 'Your rank on the team changed'],
  ['team', 'Your team changed'],
  ['role', 'What you are on this branch changed'],
  ['report_answer', 'An answer to your report'],
  ['report_status', 'Your report'],
  ['warning', 'A word from your manager'],
  ['restriction_ended', 'Your restriction has ended'],
  ['picture', 'Your picture'],
  ['bio', 'What you wrote about yourself'],
  ['name', 'Your name'],
  ['name_refused', 'Your name'],
  ['device', 'A device of yours'],
]);

function ofEvent({ id, kind, severity, by, at, ...event }: AccountEvent): WhatHappened {
  const [said, why] = [event.said.trim(), event.why.trim()];
  const entry: WhatHappened = {
    key: `decision:${id}`,
    title: titles.get(kind) ?? 'Your account changed',
    body: [said, why].filter(Boolean).join('\n'),
    origin: 'decision',
    time: at,
    severity,
    unread: false,
    sender: by,
    notice: null,
  };
  // With said "Handled" and why "Noise", the body is "You reported: Noise", a blank line, then
  // "Handled". If one of them is empty, the other stands alone.
  if (kind === 'report_answer' || kind === 'report_status')
    return {
      ...entry,
      origin: 'answer',
      body: said && why ? `You reported: ${why}\n\n${said}` : said || why,
    };
  if (kind !== 'right' && kind !== 'rights') return entry;

  // Both texts are searched, in either case of letters. Without one of these phrases the right
  // counts as given, and a blank severity then becomes "info" instead of "orange".
  const isTakenAway = /turned off|taken away|removed/i.test(`${said} ${why}`);
  return {
    ...entry,
    origin: 'right',
    title: `Something was turned ${isTakenAway ? 'off' : 'on'} for you`,
    severity: severity.trim() || (isTakenAway ? 'orange' : 'info'),
  };
}
