import { askTheServer } from '../account/requests/askTheServer.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { readObject } from '../host/readers.ts';
import { inTheMediaWorker } from '../media/worker/inTheMediaWorker.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { TransferTurns } from '../network/TransferTurns.ts';
import { trimmedText } from './MyReport.ts';

export type ReportKind = 'app' | 'channel' | 'conversation' | 'user' | 'other';
export type ReportOutcome = 'sent' | 'alreadyReported' | 'failed';

export interface WrittenReport {
  readonly kind: ReportKind;
  readonly title: string;
  readonly body: string;
  readonly channelId?: string;
  readonly picture?: Blob | null;
}

/** Sends what a person reports to their managers. Nothing here throws. */
export class CustomerReportService {
  private readonly visit: AccountVisit | null;

  constructor(visit: AccountVisit | null) {
    this.visit = visit;
  }

  /** Gives the server's reference, which may be empty, or null when the report was not taken. */
  async submit({
    kind,
    title,
    body,
    channelId,
    picture,
  }: WrittenReport): Promise<{ reference: string } | null> {
    const form = new FormData();
    for (const [name, value] of Object.entries({ kind, severity: 'normal', title, body }))
      form.set(name, value);
    if (channelId) form.set('channel_id', channelId);
    if (picture) form.set('image', new File([await compress(picture)], 'report.jpg', { type: 'image/jpeg' }));
    const transfer = { way: 'up', size: picture ? 'medium' : 'small' } as const;
    const answer = await TransferTurns.instance.take(transfer, this.visit?.signal, () => this.post(form));
    if (answer?.kind !== 'answered' || ![200, 202].includes(answer.status)) return null;
    return { reference: trimmedText(readObject(answer.body.data)?.reference) };
  }

  async reportUser(body: string, reason: string, userId: number): Promise<ReportOutcome> {
    const answer = await this.post({ kind: 'user', reported_user_id: userId, reason, body: body.trim() });
    if (answer.kind !== 'answered') return 'failed';
    if (answer.status === 429) return 'alreadyReported';
    return answer.status >= 200 && answer.status < 300 ? 'sent' : 'failed';
  }

  private post(body: JsonObject | FormData) {
    return askTheServer('/reports', { body, visit: this.visit, renews: false, timeout: 60_000 });
  }
}

/** A picture that can't be made smaller goes as it is. */
async function compress(picture: Blob): Promise<Blob> {
  return (await inTheMediaWorker('encodeJpeg', { picture, shortSide: 1280, quality: 78 })) ?? picture;
}
