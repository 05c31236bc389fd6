import { askTheServer, type Question } from '../../account/requests/askTheServer.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { readList, readObject } from '../../host/readers.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import type { ServerAnswer } from '../../network/ServerAnswer.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { sayWhileItIsSlow } from '../../ui/toasts/sayWhileItIsSlow.ts';
import type { ChatResult } from '../ChatResult.ts';
import { failureOf } from './failureOf.ts';
import { isInReach } from './isInReach.ts';

/** In milliseconds. A server that asks for time may get minutes. */
const triesWithoutALineTake = 1500;

/** What is not worth a request. */
export const notAsked = { kind: 'refused', why: 'other' } as const;

const unreadable = { kind: 'unavailable', cooldownSeconds: 0, mayHaveArrived: true } as const;

type Reader<T> = (data: JsonObject) => T | null;

/** For what answers with `data`. `read` gives null when it can't make sense of that. */
export function readFromChat<T>(visit: AccountVisit, path: string, question: Question, read: Reader<T>) {
  return readAnswer(visit, path, question, (data) => data && read(data));
}

/** For what may answer without `data`, which then means that there is nothing. */
export function readWhatThereIs<T>(visit: AccountVisit, path: string, question: Question, read: Reader<T>) {
  return readAnswer(visit, path, question, (data) => read(data ?? {}));
}

async function readAnswer<T>(
  visit: AccountVisit,
  path: string,
  question: Question,
  read: (data: JsonObject | null) => T | null,
): Promise<ChatResult<T>> {
  const answer = await ask(visit, path, question);
  if (answer.kind !== 'answered' || answer.status >= 300 || answer.body.ok === false)
    return failureOf(answer);
  // The page of a proxy, or of a hotel's network, is no empty conversation.
  if (answer.body.ok !== true) return unreadable;
  const value = read(readObject(answer.body.data));
  return value === null ? unreadable : { kind: 'ok', value };
}

/** For what counts as done by its status. Gives the answer's `data`, which may be empty. */
export async function writeToChat(
  visit: AccountVisit,
  path: string,
  question: Question,
  doneWith: readonly number[] = [200],
): Promise<ChatResult<JsonObject>> {
  const answer = await ask(visit, path, question);
  if (answer.kind !== 'answered' || !doneWith.includes(answer.status) || answer.body.ok === false) {
    return failureOf(answer);
  }
  return { kind: 'ok', value: readObject(answer.body.data) ?? {} };
}

/**
 * For a press on what is the same whether it was done once or twice: after a lost answer it is sent again, and the answer
 * to that says how it went.
 */
export const onceMore = { retries: true } as const;

/** A write of which only the outcome matters. */
export async function act(
  visit: AccountVisit,
  path: string,
  question: Question,
  doneWith?: readonly number[],
): Promise<ChatResult> {
  const result = await writeToChat(visit, path, question, doneWith);
  return result.kind === 'ok' ? { kind: 'ok', value: undefined } : result;
}

/** The records of a list. One that can't be read costs only its own place. */
export function readEach<T>(list: unknown, read: (json: JsonObject) => T | null): T[] {
  return readList(list).flatMap((item) => {
    const json = readObject(item);
    const record = json && read(json);
    return record === null ? [] : [record];
  });
}

async function ask(visit: AccountVisit, path: string, question: Question): Promise<ServerAnswer> {
  const asking = askTheServer(`/chat/${path}`, { ...question, visit });
  const answer = question.retries
    ? await sayWhileItIsSlow(t('action.stillTrying'), asking, triesWithoutALineTake)
    : await asking;
  if (answer.kind !== 'dropped') isInReach(visit).next(answer.kind !== 'offline');
  return answer;
}
