/*
 * Checks which client key SecondTries hands to each try at one place, and what it tells the person
 * about a try that failed. Each press brings a fresh key, the tests note the key that the sender
 * is really given, and most answers are settled by hand, out of order where that matters. A key
 * that repeats in the list means that the press was taken for the same thing; a new one means that
 * the earlier thing was decided, forgotten or too old.
 */
import { expect, it, vi } from 'vitest';
import type { ChatResult } from './ChatResult.ts';
import { SecondTries } from './SecondTries.ts';

/** Each press waits for its answer. */
function aPlaceToSend() {
  const tries = new SecondTries();
  const sent: string[] = [];
  const answers: ((result: ChatResult) => void)[] = [];
  const press = (newKey: string) =>
    tries.send<void>('a place', newKey, (key) => {
      sent.push(key);
      return new Promise((answer) => answers.push(answer));
    });
  return { press, answers, sent };
}

it('takes what is pressed again while the server is slow, or after it said nothing, for the same thing', async () => {
  const { press, answers, sent } = aPlaceToSend();
  const first = press('1');
  const whileItIsSlow = press('2');
  answers[0]?.({ kind: 'offline', mayHaveArrived: true });
  await first;
  const afterNoAnswer = press('3');
  // The first promise is settled already, so answering it again changes nothing. The yes to the
  // others ends key '1', and the next press goes out as '4'.
  for (const answer of answers) answer({ kind: 'ok', value: undefined });
  await Promise.all([whileItIsSlow, afterNoAnswer]);
  void press('4');
  expect(sent).toEqual(['1', '1', '1', '4']);
});

it('remembers that an earlier try may have arrived, and promises that it comes once while that is true', async () => {
  vi.useFakeTimers();
  const tries = new SecondTries();
  const keys: string[] = [];
  const press = (newKey: string, result: ChatResult, isTheSameFor?: number) =>
    tries.send<void>(
      'a place',
      newKey,
      (key) => Promise.resolve(keys.push(key)).then(() => result),
      isTheSameFor,
    );
  const lost = { kind: 'offline', mayHaveArrived: true } as const;
  const [noNetwork, no] = [{ kind: 'offline' }, { kind: 'refused', why: 'other' }] as const;
  const both = { mayHaveArrived: true, comesOnce: true };

  expect(await press('1', noNetwork)).toEqual(noNetwork);
  expect(await press('2', lost)).toEqual({ ...lost, ...both });
  expect(await press('3', noNetwork)).toEqual({ ...noNetwork, ...both });
  expect(await press('4', no)).toEqual({ ...no, ...both });
  vi.advanceTimersByTime(590_000);
  // 590 s after the first press the key still holds, but the 10 s that are left of 600 are not
  // more than the minute that `comesOnce` needs.
  expect(await press('5', noNetwork)).toEqual({ ...noNetwork, mayHaveArrived: true });
  vi.advanceTimersByTime(10_000);
  // At exactly 600 s the old entry no longer counts, so '6' goes out, and its refusal stands
  // without any doubt from before.
  expect(await press('6', no)).toEqual(no);
  expect(await press('7', lost, 60_000)).toEqual(lost);
  expect(keys).toEqual(['1', '1', '1', '1', '1', '6', '7']);
});

it('counts what has arrived or is over as that, however late another try of it fails', async () => {
  const tries = new SecondTries();
  const sent: string[] = [];
  const answers: ((result: ChatResult<string>) => void)[] = [];
  const press = (newKey: string) =>
    tries.send<string>('a place', newKey, (key) => {
      sent.push(key);
      return new Promise((answer) => answers.push(answer));
    });
  const lost = { kind: 'offline', mayHaveArrived: true } as const;
  const yes = { kind: 'ok', value: 'it' } as const;
  const [first, second] = [press('1'), press('2')];
  answers[1]?.(yes);
  await second;
  const another = press('3');
  // The loss comes after the yes to the same key: the first press gets that yes, and the newer
  // entry under '3' has to stay.
  answers[0]?.(lost);
  expect(await first).toEqual(yes);
  void press('4');
  tries.forget('3');
  // A late loss must not bring the forgotten '3' back, or the next press would go out under it.
  answers[2]?.(lost);
  await another;
  void press('5');
  expect(sent).toEqual(['1', '1', '3', '3', '5']);
});

it('keeps the key of a try that is still under way when another one of it is refused', async () => {
  const { press, answers, sent } = aPlaceToSend();
  const no = { kind: 'refused', why: 'other' } as const;
  const [first, second] = [press('1'), press('2')];
  answers[1]?.(no);
  expect(await second).toMatchObject(no);
  // The first try is still open, so the refusal of the second decided nothing and '1' is used
  // again.
  const third = press('3');
  for (const answer of answers) answer(no);
  await Promise.all([first, third]);
  void press('4');
  expect(sent).toEqual(['1', '1', '1', '4']);
});

it('does not say that it was not sent while an earlier try may still arrive', async () => {
  const tries = new SecondTries();
  const noNetwork = { kind: 'offline' } as const;
  void tries.send<void>('a place', '1', () => new Promise(() => {}));
  const again = await tries.send<void>('a place', '2', async () => noNetwork);
  expect(again).toEqual({ ...noNetwork, mayHaveArrived: true, comesOnce: true });
});
