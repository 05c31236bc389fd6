/*
 * Checks that a chat is not emptied when stopping its live places fails, and that the warning then
 * keeps to plain words.
 */
import { expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { LivePlaceKeeper } from '../chat/LivePlaceKeeper.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { emptyConversation } from './emptyConversation.ts';

it('does not say that a chat may be deleted while only the end of a live place may have arrived', async () => {
  await AccountInTest.start();
  const warning = vi.spyOn(AppNotifications.instance, 'warning');
  // `mayHaveArrived` belongs to the request that ends the sharing. Passed on to the warning, it
  // would speak of a deletion that was never asked for.
  const lost = { kind: 'offline', mayHaveArrived: true } as const;
  vi.spyOn(LivePlaceKeeper.prototype, 'stopAll').mockResolvedValue(lost);
  const clearConversation = vi.fn();
  expect(await emptyConversation({ clearConversation }, 2, 'mine')).toBe(false);
  expect(clearConversation).not.toHaveBeenCalled();
  // `toBe` compares the whole text, so any words added to the warning fail the test.
  expect(warning.mock.lastCall?.[0]).toBe('That chat could not be deleted.');
});
