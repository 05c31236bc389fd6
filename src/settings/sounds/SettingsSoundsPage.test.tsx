// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { cleanup, render, screen } from '@testing-library/react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { SettingsSoundsPage } from './SettingsSoundsPage.tsx';

vi.mock('../../host/inAndroidHost.ts', () => ({ inAndroidHost: true }));

it('says on a phone where the sound of its notifications is switched off', async () => {
  await AccountInTest.start();
  onTestFinished(cleanup);
  const router = createMemoryRouter([{ path: '/', Component: SettingsSoundsPage }]);
  render(<RouterProvider router={router} />);
  expect(screen.getByText("Notifications have their own sound, in the phone's settings.")).toBeTruthy();
});
