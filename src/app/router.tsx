import type { ComponentType } from 'react';
import { createBrowserRouter, Outlet, type RouteObject, redirect, useBlocker } from 'react-router';
import { SessionState } from '../account/SessionState.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { BuildErrorFallback } from '../ui/elements/BuildErrorBoundary.tsx';
import { BackStops } from '../ui/layout/BackStops.ts';
import { ModalHost } from '../ui/layout/ModalHost.tsx';
import { ToastHost } from '../ui/toasts/ToastHost.tsx';
import { guard } from './routeGuard.ts';

/** A page comes with its own script when it is first opened. */
function page(path: string, load: () => Promise<ComponentType>): RouteObject {
  return {
    path,
    lazy: async () => ({ Component: await load() }),
    // Stands in for a page that can't be drawn or loaded, until the person goes on to another.
    ErrorBoundary: BuildErrorFallback,
  };
}

const signIn = async () => (await import('../entry/MergedLoginPage.tsx')).MergedLoginPage;

const pages: RouteObject[] = [
  page('/', async () => (await import('../entry/EntryScreen.tsx')).EntryScreen),
  page('/splash', async () => (await import('../entry/SplashScreen.tsx')).SplashScreen),
  // The address of an earlier sign-in page; the server is always known there.
  page('/auth', signIn),
  page('/server_setup', signIn),
  page(
    '/change_password',
    async () => (await import('../entry/ChangePasswordScreen.tsx')).RequiredPasswordPage,
  ),
  page('/ptt', async () => (await import('../home/PttHomeShell.tsx')).PttHomeShell),
];

/** A page, and what lies over it. */
function EveryPage() {
  useBlocker(({ historyAction }) => historyAction === 'POP' && BackStops.offer());
  return (
    <>
      <Outlet />
      <ModalHost />
      <ToastHost />
    </>
  );
}

let router: ReturnType<typeof makeRouter> | undefined;

/** One router for the life of the page, also when the start-up shows the app anew. */
export function getGoRouter() {
  router ??= makeRouter();
  return router;
}

function makeRouter() {
  const router = createBrowserRouter([
    {
      Component: EveryPage,
      ErrorBoundary: BuildErrorFallback,
      HydrateFallback: () => null,
      loader({ request }) {
        const instead = guard(prefs(), new URL(request.url));
        return instead ? redirect(instead) : null;
      },
      shouldRevalidate: () => true,
      children: pages,
    },
  ]);
  // A sign-in that begins or ends somewhere else may close the page that is open.
  SessionState.instance.subscribe(() => void router.revalidate());
  return router;
}
