import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { sayIfCutOff } from '../account/visit/sayIfCutOff.ts';
import { BlockedUsers } from '../chat/BlockedUsers.ts';
import { wordsInDoubt } from '../messages/Doubt.ts';
import type { PeerCard } from '../messages/PeerCard.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CustomerReportService } from '../userReports/CustomerReportService.ts';
import { sayNotBlocked } from './profile/sayNotBlocked.ts';

export type ChatSafetyAction = 'report' | 'blockAndReport' | 'block';

export type PersonInQuestion = Pick<PeerCard, 'userId' | 'displayName' | 'canBlock' | 'blockRefusedBecause'>;

interface Chosen {
  readonly action: ChatSafetyAction;
  readonly reason: string;
  readonly note: string;
}

/** Does what was chosen and says how it went. False when the report did not go: then nobody is blocked either. */
export function reportOrBlock(person: PersonInQuestion, chosen: Chosen): Promise<boolean> {
  const visit = AccountVisit.current.value;
  const work = () => carryOut(visit, person, chosen);
  // The block waits for the report, which may take a minute.
  return chosen.action === 'report' ? work() : sayIfCutOff(visit, { thing: 'block' }, work);
}

async function carryOut(
  visit: AccountVisit | null,
  person: PersonInQuestion,
  { action, reason, note }: Chosen,
): Promise<boolean> {
  const { userId, displayName } = person;
  const toasts = AppNotifications.instance;
  const blocked = BlockedUsers.of(visit);
  // Whoever is followed live can't wait for a report that takes long or fails.
  if (action === 'blockAndReport') blocked.letNobodyFollow([userId]);
  if (action !== 'block') {
    const report = () => CustomerReportService.of(visit).reportUser(note, reason, userId);
    const outcome = await sayIfCutOff(visit, { thing: 'report' }, report);
    if (visit?.isOver) return true;
    const isTold = outcome === 'sent' || outcome === 'alreadyReported';
    const dedupeKey = 'person-reported';
    // What was said of an earlier try is not true any more.
    toasts.takeBack(dedupeKey);
    const words = typeof outcome === 'string' ? t(`reports.outcome.${outcome}`) : wordsInDoubt(outcome);
    toasts.show(words, { type: isTold ? 'success' : 'error', dedupeKey });
    if (!isTold) return false;
  }
  if (action === 'report') return true;

  const result = await blocked.block(userId);
  if (result.kind === 'ok') {
    if (action === 'block') toasts.success(`${displayName} is blocked. No one is told.`);
  } else if (!visit?.isOver) sayNotBlocked(person, result);
  return true;
}
