// @vitest-environment jsdom

import { render, screen } from '@testing-library/react';
import { RouterProvider } from 'react-router/dom';
import { it, vi } from 'vitest';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { getGoRouter } from './router.tsx';

// It throws while it is being drawn, not while it loads, so the route's `ErrorBoundary` has to
// step in.
vi.mock('../entry/EntryScreen.tsx', () => ({
  EntryScreen: () => {
    throw new Error('cannot be drawn');
  },
}));
vi.mock('../entry/SplashScreen.tsx', () => ({ SplashScreen: () => 'a page that works' }));

it('leaves a page that cannot be drawn behind when the person goes on', async () => {
  // React reports the error on the console even though a boundary catches it.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const store = await memoryPrefs();
  // With a server set, the app begins at `/`, where the broken page is. Without one it would go to
  // `/server_setup`.
  await store.setStringValue('active_server_id', 'harbour');
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  const router = getGoRouter();
  render(<RouterProvider router={router} />);
  await screen.findByText('This part of the app could not be shown.');

  await router.navigate('/splash');
  await screen.findByText('a page that works');
});
