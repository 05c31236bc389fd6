/*
 * Checks that requests are counted by key and that the host hears only when the overall answer
 * flips.
 */
import { expect, it, vi } from 'vitest';
import { hostLink } from './HostLink.ts';
import { ScreenSecurity } from './ScreenSecurity.ts';

it('keeps the screen secure until the last who asked lets go, and tells the host only of changes', () => {
  const call = vi.spyOn(hostLink, 'call');
  const told = () => call.mock.calls.map(([, , values]) => values?.secure);
  const security = new ScreenSecurity();
  security.request('chat', false);
  expect(told()).toEqual([]);

  security.request('photo', true);
  security.request('photo', true);
  security.request('video', true);
  security.request('users', false);
  // 'photo' asked twice but is held once, so one release drops it. 'video' still holds the screen.
  security.release('photo');
  expect(told()).toEqual([true]);
  security.release('video');
  expect(told()).toEqual([true, false]);
});
