import { expect, it } from 'vitest';
import { ThePhoneIsLocked } from './ThePhoneIsLocked.ts';

it('is surely open in a browser, where two taps answer a call', async () => {
  const watching = ThePhoneIsLocked.instance.start();
  await Promise.resolve();
  expect(ThePhoneIsLocked.instance.isSurelyOpen).toBe(true);
  watching.unsubscribe();
});
