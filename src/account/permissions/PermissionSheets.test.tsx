// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { ModalHost } from '../../ui/layout/ModalHost.tsx';
import { devicePermissions } from './devicePermissions.ts';
import { PermissionSheets } from './PermissionSheets.tsx';

afterEach(cleanup);

it('asks no longer for what was allowed in the settings meanwhile', async () => {
  // Starts as denied, so that the first return to the window finds nothing new.
  const status = vi.spyOn(devicePermissions, 'status').mockResolvedValue('denied');
  const answer = vi.fn();
  void PermissionSheets.explain('microphone').then(answer);
  render(<ModalHost />);
  await screen.findByRole('button', { name: 'Continue' });
  // Focus is one of the two signals on which the open sheet looks at the status again.
  const comeBack = () => act(async () => void window.dispatchEvent(new Event('focus')));
  await comeBack();
  expect(answer).not.toHaveBeenCalled();
  status.mockResolvedValue('granted');
  await comeBack();
  // Nobody pressed Continue: the sheet gave the answer itself.
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith(true));
});
