/*
 * Turns call entries into what the history's list and details show: day groups, wording, and the
 * ids that calling back would ring. An empty result means leaving something out: an empty length
 * drops from the summary, and an empty list of ids withdraws the offer to call.
 */
import type { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { callDurationLabel, callOutcomeLabel } from '../../messages/CallOutcome.ts';
import { CallLogEntry } from '../records/CallLogEntry.ts';
import { callDayGroup, callRowTime } from '../records/callLogWords.ts';

export interface CallDay {
  readonly heading: string;
  readonly entries: CallLogEntry[];
}

/** In the order of the entries, so a day can come twice. */
export function byDay(entries: readonly CallLogEntry[]): CallDay[] {
  const days: CallDay[] = [];
  for (const entry of entries) {
    const heading = entry.at ? callDayGroup(entry.at) : 'Earlier';
    // Only the last group is compared, so entries headed A, B, A give three groups and keep their
    // order.
    if (days.at(-1)?.heading !== heading) days.push({ heading, entries: [] });
    days.at(-1)?.entries.push(entry);
  }
  return days;
}

export const resultOf = (entry: CallLogEntry) => callOutcomeLabel(CallLogEntry.result(entry), entry.outgoing);

export const lengthOf = (entry: CallLogEntry) =>
  entry.answered ? callDurationLabel(entry.durationSeconds) : '';

export function wentWrong(entry: CallLogEntry): boolean {
  const result = CallLogEntry.result(entry);
  return result === 'missed' || result === 'failed';
}

/** "Declined · 09:07 - I am on a call." */
export function summaryOf(entry: CallLogEntry): string {
  // Empty parts go before joining, so an unanswered call gets no dangling separator.
  const line = [resultOf(entry), callRowTime(entry), lengthOf(entry)].filter(Boolean).join(' · ');
  const reason = entry.declineReason.trim();
  return reason ? `${line} - ${reason}` : line;
}

/** Who would be rung by calling back: nobody, where that is not offered. */
export function whomToCallBack(
  entry: CallLogEntry,
  rights: Pick<AppPermissions, 'allows'>,
  blocked: ReadonlySet<number>,
): number[] {
  if (!rights.allows('call_start')) return [];
  const ids = CallLogEntry.callablePeerIds(entry).filter((id) => !blocked.has(id));
  // A group of three with one blocked rings the other two; with two blocked it rings nobody. A
  // single call needs no count, as a blocked peer has already left the list empty.
  return !CallLogEntry.isGroup(entry) || (rights.allows('group_call') && ids.length >= 2) ? ids : [];
}
