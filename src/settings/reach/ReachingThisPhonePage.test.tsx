// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, it, onTestFinished, vi } from 'vitest';
import { PermissionSheets } from '../../account/permissions/PermissionSheets.tsx';
import { ReachingThisPhonePage } from './ReachingThisPhonePage.tsx';

it('blames no setting of a browser for what is on, or for a microphone that is not there', async () => {
  // Notifications are already granted, while every other permission, the microphone included,
  // still answers 'prompt'.
  const query = async ({ name }: { name: string }) => ({
    state: name === 'notifications' ? 'granted' : 'prompt',
  });
  Object.assign(navigator, { permissions: { query } });
  // With this answer `changeNotices` should return early and never reach the settings.
  vi.stubGlobal('Notification', { requestPermission: async () => 'granted' });
  // Stands in for the guidance sheet, so a call can be counted without opening anything.
  const guidance = vi.spyOn(PermissionSheets, 'browserGuidance').mockResolvedValue(true);
  onTestFinished(() => {
    cleanup();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
  const router = createMemoryRouter([{ path: '/', Component: ReachingThisPhonePage }]);
  render(<RouterProvider router={router} />);

  // Waits until the first reading has replaced the loading view; the text is the browser's hint
  // for a microphone that can't be used.
  await screen.findByText('Nobody can hear you. Check that it is connected, switched on and allowed.');
  fireEvent.click(screen.getByRole('button', { name: 'Change: Notifications' }));
  // A timer runs after the promise callbacks already queued, so a mistaken call to the guidance
  // gets its chance before the check below.
  await new Promise((resolve) => setTimeout(resolve));
  expect(guidance).not.toHaveBeenCalled();
});
