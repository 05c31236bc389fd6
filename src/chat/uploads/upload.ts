import { type BehaviorSubject, filter, firstValueFrom, fromEvent, takeUntil } from 'rxjs';
import { askTheServer } from '../../account/requests/askTheServer.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { readObject, readText } from '../../host/readers.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { pause } from '../../network/pause.ts';
import { type Heard, mayHaveBeenDone } from '../../network/ServerAnswer.ts';
import { type Transfer, TransferTurns } from '../../network/TransferTurns.ts';
import { isClosedByABlock } from '../requests/blockedIds.ts';
import { isInReach } from '../requests/isInReach.ts';
import { TeamAndBranch } from '../TeamAndBranch.ts';
import { type AttachmentFailure, attachmentErrorFromCode } from './AttachmentSendError.ts';

export interface UploadWatch {
  /** How much of the form has left, from 0 to 1. */
  readonly onProgress?: (sent: number) => void;
  readonly signal?: AbortSignal;
  /** Given for what waits for a line, and is told when that begins and ends. Anything else ends without one. */
  readonly onWait?: ((waits: boolean) => void) | undefined;
}

/**
 * Why there is no answer to read. `unanswered`: it may have arrived all the same. `theyAreBlocked`: the server refused it,
 * and gave no reason of its own.
 */
export interface Unanswered {
  readonly kind:
    | 'offline'
    | 'unanswered'
    | 'timedOut'
    | 'tooSlow'
    | 'cancelled'
    | 'notTheirs'
    | 'theyAreBlocked'
    | 'unknown';
}

const longestConnecting = 15_000;
/** What has left the page may still wait in the device: on a weak line that is a good part of a picture. */
const longestAnswering = 60_000;
/** For what waits for a line, and then gets no answer. The pauses double: two and a half minutes in all. */
const mostTries = 6;
const firstPause = 5_000;

const notBegun = { kind: 'offline' } as const;

/** Text fields in their order; one that is undefined is left out. */
export function formOf(fields: Record<string, unknown>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) if (value !== undefined) form.set(name, String(value));
  return form;
}

export interface Upload extends UploadWatch {
  readonly size: Transfer['size'];
  /** For how long nothing may move, in milliseconds. As long as anything does, a weak line has time. */
  readonly longestStill: number;
  /** What the form names. Left out for a change of a message that is there already. */
  readonly to?: ConversationId;
}

/** Posts a form when its turn has come. It never arrives at the next team of somebody who is moved meanwhile. */
export async function upload(
  visit: AccountVisit,
  path: string,
  body: FormData,
  options: Upload,
): Promise<Heard | Unanswered> {
  const { size, to, onWait } = options;
  const places = TeamAndBranch.of(visit);
  const leaving = to && places.untilTheyLeave(to);
  const signal = AbortSignal.any([visit.signal, options.signal, leaving].filter((one) => one !== undefined));
  const inReach = isInReach(visit);
  for (let tries = 0; ; ) {
    // Before it takes a turn, so that it holds up nothing else.
    if (onWait && !inReach.value) {
      onWait(true);
      // The server may be in trouble with this alone, and answer everything else.
      if (tries > 0) await pause(firstPause * 2 ** (tries - 1), signal);
      await untilInReach(inReach, signal);
      onWait(false);
    }
    const answer = await TransferTurns.instance.take({ way: 'up', size }, signal, async () => {
      const isTheirs = !to || (await places.isTheirs(to)) === 'yes';
      const mustWait = onWait && !inReach.value;
      return isTheirs && !mustWait ? post(visit, path, body, { ...options, signal }) : notBegun;
    });
    if (answer && 'status' in answer) {
      const isClosed = to && isClosedByABlock(visit, to);
      return isClosed && refusalIn(answer).error === 'notAllowed' ? { kind: 'theyAreBlocked' } : answer;
    }
    if (leaving?.aborted) return { kind: 'notTheirs' };
    if (!answer) return { kind: 'cancelled' };
    // In the field a line that is lost says nothing: it is only still.
    const isStill = onWait && (answer.kind === 'timedOut' || answer.kind === 'tooSlow');
    if (answer.kind !== 'offline' && answer.kind !== 'unanswered' && !isStill) return answer;
    inReach.next(false);
    if (answer.kind !== 'offline') tries++;
    if (!onWait || tries === mostTries) return answer;
  }
}

async function untilInReach(inReach: BehaviorSubject<boolean>, signal: AbortSignal): Promise<void> {
  if (signal.aborted) return;
  const found = inReach.pipe(filter(Boolean), takeUntil(fromEvent(signal, 'abort')));
  await firstValueFrom(found, { defaultValue: false });
}

/** Connecting, sending and answering each have their own time: a slow line is not a silent server. */
async function post(
  visit: AccountVisit,
  path: string,
  body: FormData,
  { longestStill, onProgress, signal }: Upload,
): Promise<Heard | Unanswered> {
  const givingUp = new AbortController();
  const allow = (ms: number) => setTimeout(() => givingUp.abort(), ms);
  let timer = allow(longestConnecting);
  let isSending = false;
  let isOver = false;
  const answer = await askTheServer(`/chat/${path}`, {
    visit,
    body,
    timeout: 0,
    signal: AbortSignal.any([givingUp.signal, ...(signal ? [signal] : [])]),
    onProgress(sent) {
      if (isOver) return;
      isSending = sent < 1;
      clearTimeout(timer);
      timer = allow(isSending ? longestStill : longestAnswering);
      onProgress?.(sent);
    },
  });
  isOver = true;
  clearTimeout(timer);
  if ('status' in answer) return namesItsReason(answer) ? answer : { kind: 'unanswered' };
  if (givingUp.signal.aborted) return { kind: isSending ? 'tooSlow' : 'timedOut' };
  if (answer.kind === 'offline') return { kind: mayHaveBeenDone(answer) ? 'unanswered' : 'offline' };
  return { kind: answer.why === 'noSession' ? 'unknown' : 'cancelled' };
}

/** Of a server in trouble, only "too many" and "no room" say that it took nothing. */
const namesItsReason = (answer: Heard) =>
  answer.kind === 'answered' ||
  answer.status === 429 ||
  (answer.status >= 500 && refusalIn(answer).error !== 'unknown');

/** What a refused upload was told. */
export function refusalIn({ status, body }: Heard): AttachmentFailure {
  const error = readObject(body.error);
  const code = [body.reason, body.error, error?.code, body.code].map(readText).find(Boolean) ?? null;
  const { limit_mb, sent_mb } = error ?? body;
  return { error: attachmentErrorFromCode(code, status), limitMb: figure(limit_mb), sentMb: figure(sent_mb) };
}

/** 0 when the server took it without naming its message. */
export function messageIdIn({ body }: Heard): number {
  const data = readObject(body.data);
  return figure(readObject(data?.message ?? data)?.id);
}

function figure(value: unknown): number {
  return typeof value === 'number' ? Math.round(value) : (parseInteger(readText(value) ?? '') ?? 0);
}

/** A picked file that has changed or gone since fails its request just as a cut connection does. */
export function isReadable(file: Blob): Promise<boolean> {
  return file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );
}
