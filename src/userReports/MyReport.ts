import { type JsonObject, textForm } from '../network/contractReaders.ts';
import { parseIsoDate } from '../network/isoDate.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

export type MyReportStep = 'sent' | 'beingLookedAt' | 'closed';

/** One of the person's own reports. A text that the server left out is empty. */
export interface MyReport {
  readonly reference: string;
  readonly kind: string;
  readonly title: string;
  readonly body: string;
  readonly step: MyReportStep;
  /** The server's own words on where it stands. */
  readonly statusWords: string;
  readonly reason: string;
  /** The name of the person who was reported. */
  readonly about: string;
  readonly answer: string;
  readonly answeredAt: Date | null;
  readonly sentAt: Date | null;
}

export const trimmedText = (value: unknown): string => textForm(value ?? '').trim();

export function myReportFrom(json: JsonObject): MyReport {
  const text = (key: string) => trimmedText(json[key]);
  return {
    reference: text('reference'),
    kind: text('kind') || 'other',
    title: text('title'),
    body: text('body'),
    step: stepOf(text('status')),
    statusWords: text('status_words'),
    // It comes back as the app has sent it.
    reason: text('reason').replaceAll('_', ' '),
    about: text('about'),
    answer: text('answer'),
    answeredAt: parseIsoDate(text('answered_at')),
    sentAt: parseIsoDate(text('sent_at')),
  };
}

function stepOf(status: string): MyReportStep {
  if (status === 'under_review') return 'beingLookedAt';
  return ['closed', 'resolved', 'rejected'].includes(status) ? 'closed' : 'sent';
}

export function kindWords({ kind }: MyReport): string {
  const known = (['app', 'channel', 'conversation', 'user'] as const).find((one) => one === kind);
  return t(`reports.kind.${known ?? 'other'}`);
}

export function headingOf(report: MyReport): string {
  if (report.title) return report.title;
  return report.kind === 'user' && report.about
    ? t('reports.about', { name: report.about })
    : kindWords(report);
}
