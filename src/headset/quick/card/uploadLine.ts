/*
 * Chooses the one sentence that tells where a finished test is kept, and marks whether it is a
 * problem. A test that exists nowhere but on the phone and could not be saved comes first; then a
 * test without delivery, and last the state of the delivery.
 */
import type { RowsDelivery } from '../../../diagnostics/RowsDelivery.ts';
import { t } from '../../../ui/texts/PttLocalizations.ts';
import { notSaved } from '../../runs/TheTestResults.ts';

interface Finished {
  delivery: RowsDelivery | null;
  finishedSession: string | null;
  sessionWhy: string | null;
  isSaved: boolean;
}

/** Where the finished test is, and whether support can see it. */
export function uploadLine({ delivery, finishedSession, sessionWhy, isSaved }: Finished) {
  const quiet = (text: string) => ({ text, isProblem: false });
  const problem = (text: string) => ({ text, isProblem: true });
  // Stays null when no reason is known, so that the fallbacks below can take over.
  const notStarted = sessionWhy === null ? null : t('livedebug.q.sessionFailed', { why: sessionWhy });
  const isOnlyHere = !delivery || ['waiting', 'onThisPhoneOnly', 'nothingRecorded'].includes(delivery.state);
  if (isOnlyHere && !isSaved) return problem(notSaved);
  if (!delivery) {
    if (finishedSession === null) return quiet(notStarted ?? t('livedebug.q.savedPhone'));
    return quiet(t('livedebug.q.savedSession', { code: finishedSession }));
  }

  const { waiting, lost, unknown, localOnly } = delivery.counts;
  // The delivery's own session wins over the finished one: with 11 and 22 the text says 11.
  const code = delivery.code ?? finishedSession ?? '-';
  switch (delivery.state) {
    case 'received':
    case 'uploading':
      return quiet(t(`livedebug.q.up.${delivery.state}`, { code }));
    case 'waiting':
      return quiet(t('livedebug.q.up.waiting', { code, n: waiting }));
    case 'failedRetrying':
      return problem(t('livedebug.q.up.failed', { code, n: waiting, why: delivery.why ?? '-' }));
    case 'incomplete':
      // Rows lost or unknown are counted together, and localOnly only stands in when that sum is
      // 0: 1 lost, 2 unknown and 5 local give 3.
      return problem(t('livedebug.q.up.incomplete', { code, n: lost + unknown || localOnly }));
    case 'onThisPhoneOnly':
    case 'nothingRecorded':
      return problem(notStarted ?? t('livedebug.q.up.phoneOnly'));
  }
}
