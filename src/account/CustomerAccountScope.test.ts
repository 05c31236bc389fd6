/*
 * Checks that CustomerAccountScope.keepActiveAccountInStep picks up the scope id and the texts
 * before it first waits, so that a change of account started right after it can't reach Ada's
 * copies.
 */
import { expect, it } from 'vitest';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { signedInPrefs } from './signedInPrefs.fixture.ts';

it("keeps the next account's texts out of the copies of the one before", async () => {
  const store = await signedInPrefs();
  await store.setStringValue('display_name', 'Ada');
  await store.setStringValue('my_bio', 'Ships first');
  const keeping = CustomerAccountScope.keepActiveAccountInStep(store, ['display_name', 'my_bio']);
  // Runs while the copying is still pending: a later read would put 'On call' under harbour::ada.
  await Promise.all([
    CustomerAccountScope.setActiveAccountForServer(store, 'ben', 'harbour'),
    store.setStringValue('my_bio', 'On call'),
  ]);
  await keeping;
  expect(
    (['display_name', 'my_bio'] as const).map((key) => store.getStringValue(`${key}::harbour::ada`)),
  ).toEqual(['Ada', 'Ships first']);
});
