// @vitest-environment jsdom

import { act, render, screen } from '@testing-library/react';
import { createMemoryRouter, Outlet } from 'react-router';
import { RouterProvider } from 'react-router/dom';
import { Subscription } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/**
 * Hoisted, because the mock of `startShell.ts` writes to it and mocks are moved above the other
 * code.
 */
const done = vi.hoisted(() => [] as string[]);

vi.mock('./registerSubjects.ts', () => ({ registerSubjects() {} }));
vi.mock('./startShell.ts', () => ({
  startShell() {
    done.push('start');
    return () => done.push('stop');
  },
}));

const { SignedInPages } = await import('./SignedInPages.tsx');

it('keeps everything running while somebody adds an account, and stops it for a closed app and at sign-out', async () => {
  // The component reads the settings as soon as it's mounted, so the store has to be built by
  // then.
  await getIt.builtNow(SharedPrefsStorageService, memoryPrefs);
  const isIn = vi.spyOn(BootstrapRouteGuard, 'hasRoutableSignedInAccount').mockReturnValue(true);
  const whileOpen = new Subscription();
  const router = createMemoryRouter([
    {
      element: <Outlet context={{ whileOpen }} />,
      children: [
        { element: <SignedInPages />, children: [{ path: '/', element: 'talk' }] },
        { path: '/server_setup', element: 'sign in' },
      ],
    },
  ]);
  render(<RouterProvider router={router} />);
  const goTo = async (path: string, sees: string) => {
    await act(() => router.navigate(path));
    await screen.findByText(sees);
    // Takes the entries out as it returns them, so each step sees just what happened since the one
    // before.
    return done.splice(0);
  };
  expect(done.splice(0)).toEqual(['start']);
  // Leaving unmounts `SignedInPages`, but its cleanup finds somebody still signed in and lets the
  // shell run. Coming back finds it open and starts no second one.
  expect(await goTo('/server_setup', 'sign in')).toEqual([]);
  expect(await goTo('/', 'talk')).toEqual([]);

  // Must change before the navigation, since the cleanup asks during it.
  isIn.mockReturnValue(false);
  expect(await goTo('/server_setup', 'sign in')).toEqual(['stop']);
  isIn.mockReturnValue(true);
  expect(await goTo('/', 'talk')).toEqual(['start']);
  // The page is still mounted here. The shell stops because it was added to `whileOpen`, not
  // because of a cleanup.
  whileOpen.unsubscribe();
  expect(done).toEqual(['stop']);
});
