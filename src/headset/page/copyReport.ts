import { copyWords } from '../../conversation/actions/copyWords.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { HeadsetReport } from '../quick/HeadsetReport.ts';
import type { QuickTestResult } from '../quick/records/QuickTestResult.ts';

/** `header`: what the phone has said of itself; empty when it has not been asked, or has not answered. */
export async function copyReport(result: QuickTestResult, header: JsonObject): Promise<void> {
  const isKnown = Object.keys(header).length > 0;
  const facts = isKnown ? header : await LiveDebug.instance.collectHeader().catch(() => ({}));
  await copyWords(HeadsetReport.text(result, facts), t('livedebug.q.reportCopied'));
}
