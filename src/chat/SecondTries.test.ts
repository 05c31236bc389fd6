import { expect, it } from 'vitest';
import type { ChatResult } from './ChatResult.ts';
import { SecondTries } from './SecondTries.ts';

it('takes what is pressed again while the server is slow, or after it said nothing, for the same thing', async () => {
  const tries = new SecondTries();
  const sent: string[] = [];
  const answers: ((result: ChatResult) => void)[] = [];
  const press = (newKey: string) =>
    tries.send<void>('a place', newKey, (key) => {
      sent.push(key);
      return new Promise((answer) => answers.push(answer));
    });
  const first = press('1');
  const whileItIsSlow = press('2');
  answers[0]?.({ kind: 'offline', mayHaveArrived: true });
  await first;
  const afterNoAnswer = press('3');
  for (const answer of answers) answer({ kind: 'ok', value: undefined });
  await Promise.all([whileItIsSlow, afterNoAnswer]);
  void press('4');
  expect(sent).toEqual(['1', '1', '1', '4']);
});
