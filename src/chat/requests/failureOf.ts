import { type Answered, isPassing, type ServerAnswer } from '../../account/requests/ServerAnswer.ts';
import { readObject } from '../../host/readers.ts';
import { parseInteger, textForm } from '../../network/contractReaders.ts';
import { readRankReason } from '../../voice/Rank.ts';
import type { ChatFailure, ChatRefusal } from '../ChatResult.ts';

/** What an answer means that is not the one hoped for. */
export function failureOf(answer: ServerAnswer): ChatFailure {
  if (answer.kind !== 'answered') return { kind: answer.kind };
  const { status } = answer;
  if (status === 429) return { kind: 'unavailable', cooldownSeconds: cooldownFrom(answer) };
  if (isPassing(status)) return { kind: 'unavailable', cooldownSeconds: 0 };
  return refusalOf(answer);
}

function refusalOf({ status, body }: Answered): ChatRefusal {
  const error = readObject(body.error) ?? {};
  const code = textForm(error.code);
  if (code === 'customer_chat_block_outranked') {
    return { kind: 'refused', why: 'outranked', because: readRankReason(error.because) };
  }
  if (status !== 403) return { kind: 'refused', why: 'other' };
  if (code.includes('menu_off')) return { kind: 'refused', why: 'menuClosed' };
  return { kind: 'refused', why: code === 'customer_chat_restricted' ? 'restricted' : 'forbidden' };
}

export function cooldownFrom({ body, headers }: Answered): number {
  const said = [readObject(body.error)?.retry_after, body.retry_after].find((one) => typeof one === 'number');
  return Math.max(0, Math.ceil(said ?? parseInteger(headers['retry-after'] ?? '') ?? 0));
}
