// @vitest-environment jsdom
import '../ui/texts/homeTexts.ts';
import { act, cleanup, render, screen } from '@testing-library/react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, it, onTestFinished } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { serverConfig } from '../account/contract/serverConfig.fixture.ts';
import { keepTheConfig } from '../account/session/keepTheConfig.ts';
import { SettingsHotkeysPage } from './keys/SettingsHotkeysPage.tsx';

it('shows what the organisation turns on or off while somebody looks', async () => {
  const account = await AccountInTest.start();
  onTestFinished(cleanup);
  // The new answer has to be in place before keepTheConfig runs. Returning act lets the caller
  // wait until the config is kept and React has finished redrawing.
  const hear = (ptt_hotkeys: boolean) => {
    account.answer = () => answerWith(serverConfig({ feature_flags: { ptt_hotkeys } }));
    return act(() => keepTheConfig(account.store));
  };
  await hear(false);
  const router = createMemoryRouter([{ path: '/', Component: SettingsHotkeysPage }]);
  render(<RouterProvider router={router} />);
  // Looked up anew at each call, and queryByText gives null for a missing row where getByText
  // would throw.
  const row = () => screen.queryByText('PTT Hotkey');
  expect(row()).toBeNull();
  // Nothing renders a second time here: the mounted page has to redraw by itself for the row to
  // appear.
  await hear(true);
  expect(row()).not.toBeNull();
});
