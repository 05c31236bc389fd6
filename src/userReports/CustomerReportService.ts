import { askTheServer } from '../account/requests/askTheServer.ts';
import { ServerClock } from '../account/requests/ServerClock.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';
import { readObject } from '../host/readers.ts';
import { ImageCompressor } from '../media/preparing/ImageCompressor.ts';
import { inTheMediaWorker } from '../media/worker/inTheMediaWorker.ts';
import type { Doubt } from '../messages/Doubt.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { bodyOfSuccess, errorCodeOf, type Heard, mayHaveBeenDone } from '../network/ServerAnswer.ts';
import { TransferTurns } from '../network/TransferTurns.ts';
import { type MyReport, trimmedText } from './MyReport.ts';
import { MyReports } from './MyReports.ts';

export type ReportKind = 'app' | 'channel' | 'conversation' | 'user' | 'other';
export type ReportOutcome = 'sent' | 'alreadyReported' | 'failed' | Doubt;
/** The server's reference may be empty. */
export type WhatCameOfAReport = { readonly reference: string } | 'failed' | Doubt;

export interface WrittenReport {
  readonly kind: ReportKind;
  readonly title: string;
  readonly body: string;
  readonly channelId?: string;
  readonly picture?: Blob | null;
}

const minute = 60_000;

/** Sends what a person reports to their managers. Nothing here throws. */
export class CustomerReportService {
  static readonly of = perVisit((visit) => new CustomerReportService(visit));

  private readonly visit: AccountVisit;
  /**
   * When a report first went out whose answer was lost, by the server's clock. The server takes one that comes twice for
   * two, so a second try looks first.
   */
  private readonly lost = new Map<string, number>();

  private constructor(visit: AccountVisit) {
    this.visit = visit;
  }

  async submit(report: WrittenReport): Promise<WhatCameOfAReport> {
    const words = wordsOf(report);
    const there = await this.findTheLost(words);
    if (there) return there;
    const { kind, title, body, channelId, picture } = report;
    const image = picture && (await compress(picture));
    if (picture && !image) return 'failed';
    const form = new FormData();
    for (const [name, value] of Object.entries({ kind, severity: 'normal', title, body }))
      form.set(name, value);
    if (channelId) form.set('channel_id', channelId);
    if (image) form.set('image', new File([image], 'report.jpg', { type: 'image/jpeg' }));
    const transfer = { way: 'up', size: image ? 'medium' : 'small' } as const;
    const beganAt = ServerClock.at();
    const answer = await TransferTurns.instance.take(transfer, this.visit.signal, () => this.post(form));
    if (answer && mayHaveBeenDone(answer)) {
      if (!this.lost.has(words)) this.lost.set(words, beganAt);
      return (await this.findTheLost(words)) ?? 'failed';
    }
    if (answer?.kind !== 'answered' || ![200, 202].includes(answer.status)) return 'failed';
    this.lost.delete(words);
    return { reference: trimmedText(readObject(answer.body.data)?.reference) };
  }

  /** Null where nothing in these words was lost, or has arrived. */
  private async findTheLost(words: string): Promise<WhatCameOfAReport | null> {
    const beganAt = this.lost.get(words);
    if (beganAt === undefined) return null;
    const answer = await askTheServer('/reports/mine', { method: 'GET', visit: this.visit });
    if (answer.kind !== 'answered') return { mayHaveArrived: true, comesOnce: true };
    const same = MyReports.parse(bodyOfSuccess(answer))?.filter((one) => wordsOf(one) === words);
    const taken = same?.find(({ sentAt }) => sentAt && sentAt.getTime() >= beganAt - minute);
    if (!taken && same?.every(({ sentAt }) => sentAt)) return null;
    this.lost.delete(words);
    // Some servers list no reports, or not since when they have them. They must still get the next try.
    return taken ? { reference: taken.reference } : { mayHaveArrived: true };
  }

  async reportUser(body: string, reason: string, userId: number): Promise<ReportOutcome> {
    const answer = await this.post({ kind: 'user', reported_user_id: userId, reason, body: body.trim() });
    if (bodyOfSuccess(answer)) return 'sent';
    if ('status' in answer && answer.status === 429) return isARepeat(answer) ? 'alreadyReported' : 'failed';
    // The server knows a report about the same person.
    return mayHaveBeenDone(answer) ? { mayHaveArrived: true, comesOnce: true } : 'failed';
  }

  private post(body: JsonObject | FormData) {
    return askTheServer('/reports', { body, visit: this.visit, renews: false, timeout: 60_000 });
  }
}

/** A form gives back other line breaks than were written. */
const wordsOf = ({ kind, title, body }: Pick<MyReport, 'kind' | 'title' | 'body'>) =>
  [kind, title, body].join('\n').replaceAll('\r\n', '\n');

/** The server may give a repeat no code. But somebody who asks too fast has reported nothing yet. */
function isARepeat(answer: Heard): boolean {
  const { headers } = answer;
  if (headers['content-type']?.startsWith('text/')) return false;
  const code = errorCodeOf(answer);
  return code ? !['rate_limited', 'too_many_requests'].includes(code) : !headers['retry-after'];
}

/** Without the place where it was taken: one that can't be made smaller goes as in a chat. Null where nothing can go. */
async function compress(picture: Blob): Promise<Blob | null> {
  const jpeg = await inTheMediaWorker('encodeJpeg', { picture, shortSide: 1280, quality: 78 });
  return jpeg ?? ImageCompressor.compressFile(picture);
}
