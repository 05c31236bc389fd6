/*
 * Checks that presses share one counter: both taps raise it before either load settles, so 'first'
 * finds 1 against 2 and opens nothing.
 */
import { expect, it } from 'vitest';
import { openWhenLoaded } from './openWhenLoaded.ts';

it('opens one sheet for two taps while its code loads, and each later one', async () => {
  const opened: string[] = [];
  const tap = (what: string) => openWhenLoaded(Promise.resolve(), async () => opened.push(what));
  await Promise.all([tap('first'), tap('second')]);
  await tap('later');
  expect(opened).toEqual(['second', 'later']);
});
