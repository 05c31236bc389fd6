/*
 * Checks that openTheCheck returns to the check page that is already open, closing what lies over
 * it, instead of opening a second one.
 */
import { createMemoryRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import { openPages } from '../ui/pages/openPages.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import { openTheCheck } from './openTheCheck.ts';

// With any other answer openTheCheck would just show a warning and open nothing.
vi.mock('../calls/interruptions/turnOf.ts', () => ({ turnOf: () => 'now' }));

const check = '/settings/headset-check';

it('leads back to the check that is open, whatever lies over it', async () => {
  Pages.follow(createMemoryRouter([{ path: '*' }], { initialEntries: ['/ptt'] }));
  await Pages.goTo('/settings');
  await openTheCheck();
  const [, first] = openPages.value;
  expect([Pages.top, first?.key]).toEqual([check, expect.any(String)]);

  await Pages.goTo('/notices');
  await Pages.goTo('/chat');
  void pushPage(() => null, { name: 'profile' });
  await openTheCheck();
  expect(Pages.top).toBe(check);
  expect(openPages.value.filter(({ kind }) => kind === 'addressed')).toEqual([openPages.value[0], first]);

  await openTheCheck();
  // toBe asks for the very same entry: a check already in front isn't opened anew.
  expect(openPages.value.at(-1)).toBe(first);
});
