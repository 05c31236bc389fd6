/*
 * Checks that a running SOS or call turns a reload into a message, and that the page reloads once
 * nothing runs. `location` is stubbed, so that the reload can be counted.
 */
import { expect, it, vi } from 'vitest';
import { LivingWindow } from '../host/LivingWindow.ts';
import { reloadThePage } from './reloadThePage.ts';
import { AppNotifications } from './toasts/AppNotifications.ts';

it('says what must end first, and reloads only then', () => {
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  // `reloadThePage` calls `warning`; the test hears it at `show`, whose first argument must be the
  // words.
  const said = vi.spyOn(AppNotifications.instance, 'show').mockReturnValue();
  const runs = vi.spyOn(LivingWindow.instance, 'runs').mockReturnValueOnce('sos').mockReturnValueOnce('call');
  reloadThePage();
  reloadThePage();
  expect(said.mock.calls.map(([words]) => words)).toEqual([
    'An SOS is on. Reload when it is over.',
    'A call is on. Reload when it is over.',
  ]);
  expect(reload).not.toHaveBeenCalled();
  runs.mockReturnValue(null);
  reloadThePage();
  expect(reload).toHaveBeenCalledOnce();
});
