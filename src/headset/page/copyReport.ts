/*
 * Collects the log's header anew at each call, words it together with the result as the support
 * report, and hands that to copyWords with a translated message.
 */
import { copyWords } from '../../conversation/actions/copyWords.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { HeadsetReport } from '../quick/HeadsetReport.ts';
import type { QuickTestResult } from '../quick/records/QuickTestResult.ts';

export async function copyReport(result: QuickTestResult): Promise<void> {
  const header = await LiveDebug.instance.collectHeader();
  await copyWords(HeadsetReport.text(result, header), t('livedebug.q.reportCopied'));
}
