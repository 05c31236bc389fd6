// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { pendingChatPeer } from '../navigation/pendingChatPeer.ts';
import { ModalHost } from '../ui/layout/ModalHost.tsx';
import { Pages } from '../ui/pages/Pages.ts';
import { CallLauncher } from './CallLauncher.ts';
import { PersonProfileSheet } from './PersonProfileSheet.tsx';

afterEach(cleanup);

// The refused right, the one button left, then the person waiting for a chat and the calls made.
// The rest parameter gathers the last two.
it.each([
  ['call_start', 'Message', { id: 3, name: 'Mei', system: false, at: 0 }, []],
  ['chat_tab', 'Call', null, [['Mei', 3]]],
])('offers without %s only "%s"', async (refused, offered, ...asked) => {
  const { store } = await AccountInTest.start();
  await AppPermissions.store(store, { [refused]: false });
  // Shared between the rows. Without this the second would still see the person set by the first.
  pendingChatPeer.next(null);
  vi.spyOn(Pages, 'goTo').mockResolvedValue();
  const call = vi.spyOn(CallLauncher, 'confirmAndCall').mockResolvedValue();
  const closed = PersonProfileSheet.open({ userId: 3, name: 'Mei', subtitle: 'Doctor', avatarUrl: null });
  render(<ModalHost />);
  // The pattern fits both buttons, and findByRole fails on two matches, so this also proves that
  // the other is missing.
  const way = await screen.findByRole('button', { name: /Message|Call/ });
  expect(way.textContent).toBe(offered);
  fireEvent.click(way);
  // Waits for what open does after the choice, too.
  await act(() => closed);
  expect([pendingChatPeer.value, call.mock.calls]).toEqual(asked);
});
