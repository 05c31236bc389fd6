// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { cleanup, render, screen } from '@testing-library/react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { SettingsSoundsPage } from './SettingsSoundsPage.tsx';

/**
 * `vi.mock` is moved above the imports, so the object its factory reads has to be hoisted with it.
 */
const host = vi.hoisted(() => ({ inAndroidHost: false }));
vi.mock('../../host/inAndroidHost.ts', () => ({
  // A getter, so that a case can still switch the host after the page's module has been loaded.
  get inAndroidHost() {
    return host.inAndroidHost;
  },
}));

it.each([true, false])('offers what only a phone does where there is one: %s', async (isPhone) => {
  host.inAndroidHost = isPhone;
  await AccountInTest.start();
  onTestFinished(cleanup);
  const router = createMemoryRouter([{ path: '/', Component: SettingsSoundsPage }]);
  render(<RouterProvider router={router} />);
  const ofAPhone = [
    "Notifications have their own sound, in the phone's settings.",
    'Always use a connected headset',
  ];
  expect(ofAPhone.map((text) => screen.queryByText(text) !== null)).toEqual([isPhone, isPhone]);
  // This row does not depend on the host. Finding it shows that the page was drawn, so the missing
  // texts of the browser case mean something.
  expect(screen.getByText('Connection warnings')).toBeTruthy();
});
