import { askTheServer } from '../account/requests/askTheServer.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { readObject } from '../host/readers.ts';
import { inTheMediaWorker } from '../media/worker/inTheMediaWorker.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';
import { bodyOfSuccess, type Heard, mayHaveBeenDone, type ServerAnswer } from '../network/ServerAnswer.ts';
import { TransferTurns } from '../network/TransferTurns.ts';
import { trimmedText } from './MyReport.ts';
import { MyReports } from './MyReports.ts';

export type ReportKind = 'app' | 'channel' | 'conversation' | 'user' | 'other';
/** `unanswered`: it may have been taken, and a second try doesn't make two of it. */
export type ReportOutcome = 'sent' | 'alreadyReported' | 'failed' | 'unanswered';
/** The server's reference may be empty. */
export type WhatCameOfAReport = { readonly reference: string } | 'failed' | 'unanswered';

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
  /** The server takes a report that comes twice for two, so a second try looks first. */
  private answerWasLost = false;
  /** An older one may have the same words. */
  private older: Promise<readonly string[]> = Promise.resolve([]);

  constructor(visit: AccountVisit | null) {
    this.visit = visit;
  }

  /** Notes which reports are there already, so that the new one can be told from them. */
  begin(): void {
    this.older = this.list().then((answer) => reportsIn(answer).map(({ reference }) => reference));
  }

  async submit(report: WrittenReport): Promise<WhatCameOfAReport> {
    const there = this.answerWasLost ? await this.find(report) : 'failed';
    if (there !== 'failed' && there !== 'hidden') return there;
    const { kind, title, body, channelId, picture } = report;
    const form = new FormData();
    for (const [name, value] of Object.entries({ kind, severity: 'normal', title, body }))
      form.set(name, value);
    if (channelId) form.set('channel_id', channelId);
    if (picture) form.set('image', new File([await compress(picture)], 'report.jpg', { type: 'image/jpeg' }));
    const transfer = { way: 'up', size: picture ? 'medium' : 'small' } as const;
    const answer = await TransferTurns.instance.take(transfer, this.visit?.signal, () => this.post(form));
    this.answerWasLost = answer !== null && mayHaveBeenDone(answer);
    if (this.answerWasLost) {
      const now = await this.find(report);
      return now === 'hidden' ? 'unanswered' : now;
    }
    if (answer?.kind !== 'answered' || ![200, 202].includes(answer.status)) return 'failed';
    return { reference: trimmedText(readObject(answer.body.data)?.reference) };
  }

  /** `hidden`: the server shows nobody their reports, and must still get the new one. */
  private async find({ kind, title, body }: WrittenReport): Promise<WhatCameOfAReport | 'hidden'> {
    const answer = await this.list();
    if (answer.kind !== 'answered') return 'unanswered';
    if (!bodyOfSuccess(answer)) return 'hidden';
    const older = await this.older;
    const taken = reportsIn(answer).find(
      (one) =>
        one.kind === kind && one.title === title && one.body === body && !older.includes(one.reference),
    );
    return taken ? { reference: taken.reference } : 'failed';
  }

  private list() {
    return askTheServer('/reports/mine', { method: 'GET', visit: this.visit });
  }

  async reportUser(body: string, reason: string, userId: number): Promise<ReportOutcome> {
    const answer = await this.post({ kind: 'user', reported_user_id: userId, reason, body: body.trim() });
    if (bodyOfSuccess(answer)) return 'sent';
    if ('status' in answer && answer.status === 429) return isARepeat(answer) ? 'alreadyReported' : 'failed';
    return mayHaveBeenDone(answer) ? 'unanswered' : 'failed';
  }

  private post(body: JsonObject | FormData) {
    return askTheServer('/reports', { body, visit: this.visit, renews: false, timeout: 60_000 });
  }
}

const reportsIn = (answer: ServerAnswer) => MyReports.parse(bodyOfSuccess(answer)) ?? [];

/** The server may give a repeat no code. But somebody who asks too fast has reported nothing yet. */
function isARepeat({ body, headers }: Heard): boolean {
  if (headers['content-type']?.startsWith('text/')) return false;
  const error = readObject(body.error);
  const code = textForm(error ? error.code : body.error);
  return code ? !['rate_limited', 'too_many_requests'].includes(code) : !headers['retry-after'];
}

/** A picture that can't be made smaller goes as it is. */
async function compress(picture: Blob): Promise<Blob> {
  return (await inTheMediaWorker('encodeJpeg', { picture, shortSide: 1280, quality: 78 })) ?? picture;
}
