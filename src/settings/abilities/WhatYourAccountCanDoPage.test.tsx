// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { act, cleanup, render, screen } from '@testing-library/react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { afterEach, expect, it } from 'vitest';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { openAbilities } from './openAbilities.ts';
import { WhatYourAccountCanDoPage } from './WhatYourAccountCanDoPage.tsx';

// The container refuses to register a key twice, so a further test here could not register its
// store unless this one's were cleared.
afterEach(() => {
  cleanup();
  getIt.clear();
});

it('puts the latest change first, also when the page is open already', async () => {
  const prefs = await memoryPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => prefs);
  // The router starts at '/', which renders nothing, so a first row can appear only after
  // `openAbilities` has led to the page.
  const router = createMemoryRouter([
    { path: '/', element: null },
    { path: '/what_your_account_can_do', Component: WhatYourAccountCanDoPage },
  ]);
  Pages.follow(router);
  render(<RouterProvider router={router} />);
  const firstRow = () => screen.getAllByRole('listitem')[0]?.textContent;

  await act(async () => openAbilities(['whisper']));
  expect(firstRow()).toMatch(/^Whispering/);
  // The page is still mounted from the first call, so this one checks that an open page takes up a
  // new change.
  await act(async () => openAbilities(['group_call']));
  expect(firstRow()).toMatch(/^Group calls/);
});
