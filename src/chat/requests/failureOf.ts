/*
 * Turns an answer that was not a success into the chat's own kinds of failure. Answers that were
 * read go to `refusalOf`; the rest keep their kind, except `busy`, which becomes `unavailable`.
 * Each of the latter also carries whether the request may have been carried out.
 */
import { readObject } from '../../host/readers.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import {
  type Answered,
  errorCodeOf,
  type Heard,
  mayHaveBeenDone,
  type ServerAnswer,
} from '../../network/ServerAnswer.ts';
import { readRankReason } from '../../voice/Rank.ts';
import type { ChatFailure, ChatRefusal } from '../ChatResult.ts';

/** What an answer means that is not the one hoped for. */
export function failureOf(answer: ServerAnswer): ChatFailure {
  if (answer.kind === 'answered') return refusalOf(answer);
  // When this is false, spreading it below adds no field.
  const unsure = mayHaveBeenDone(answer) && ({ mayHaveArrived: true } as const);
  if (answer.kind === 'offline' && answer.mayBeANo) return { kind: 'offline', mayBeANo: true, ...unsure };
  if (answer.kind !== 'busy') return { kind: answer.kind, ...unsure };
  const isRefused = answer.status === 401 || answer.status === 403;
  return {
    kind: 'unavailable',
    cooldownSeconds: unsure ? 0 : cooldownFrom(answer),
    ...(isRefused && { mayBeANo: true }),
    ...unsure,
  };
}

function refusalOf(answer: Answered): ChatRefusal {
  const code = errorCodeOf(answer);
  // Looked at before the status, so an outranked block is recognised under any status.
  if (code === 'customer_chat_block_outranked') {
    const because = readRankReason(readObject(answer.body.error)?.because);
    return { kind: 'refused', why: 'outranked', because };
  }
  if (answer.status !== 403) return { kind: 'refused', why: 'other' };
  if (code.includes('menu_off')) return { kind: 'refused', why: 'menuClosed' };
  return { kind: 'refused', why: code === 'customer_chat_restricted' ? 'restricted' : 'forbidden' };
}

export function cooldownFrom({ body, headers }: Heard): number {
  // The first number wins: inside `error`, then in the body, then the header. A wait of 2.1
  // becomes 3, and a negative one 0.
  const said = [readObject(body.error)?.retry_after, body.retry_after].find((one) => typeof one === 'number');
  return Math.max(0, Math.ceil(said ?? parseInteger(headers['retry-after'] ?? '') ?? 0));
}
