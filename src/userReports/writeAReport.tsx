import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { sayIfCutOff } from '../account/visit/sayIfCutOff.ts';
import { wordsInDoubt } from '../messages/Doubt.ts';
import { showAdaptiveModal } from '../ui/layout/modals.ts';
import { openWhenLoaded } from '../ui/pages/openWhenLoaded.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CustomerReportService, type ReportKind, type WrittenReport } from './CustomerReportService.ts';
import type { ReportDraft } from './ReportComposerSheet.tsx';

const dedupeKey = 'report-sent';
/** What was not sent yet: a touch beside the form closes it. */
const draftOf = perVisit((): ReportDraft => ({ kind: 'app', title: '', body: '', picture: null }));

/** Opens the report form, and says what came of the report: also to somebody who closed the form meanwhile. */
export async function writeAReport(kind: ReportKind = 'app'): Promise<void> {
  const visit = AccountVisit.current.value;
  async function send(report: WrittenReport): Promise<boolean> {
    const submit = () => CustomerReportService.of(visit).submit(report);
    const sent = await sayIfCutOff(visit, { thing: 'report' }, submit);
    if (visit?.isOver) return true;
    const toasts = AppNotifications.instance;
    // Under the same key, this outcome would be counted as a repeat of the last one.
    toasts.takeBack(dedupeKey);
    if (sent === 'failed') toasts.error(t('me.report.failed'), { dedupeKey });
    else if (!('reference' in sent)) toasts.error(wordsInDoubt(sent), { dedupeKey });
    else if (sent.reference) toasts.success(t('me.report.sentRef', { ref: sent.reference }), { dedupeKey });
    else toasts.success(t('me.report.sent'), { dedupeKey });
    return sent !== 'failed' && 'reference' in sent;
  }

  await openWhenLoaded(import('./ReportComposerSheet.tsx'), async ({ ReportComposerSheet }) => {
    if (visit?.isOver) return;
    await showAdaptiveModal(
      (close) => <ReportComposerSheet presetKind={kind} draft={draftOf(visit)} send={send} close={close} />,
      {
        maxWidth: 520,
      },
    );
  });
}
