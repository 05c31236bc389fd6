import { type ComponentType, useEffect, useState } from 'react';
import { createBrowserRouter, Outlet, type RouteObject, redirect, useBlocker } from 'react-router';
import { Subscription } from 'rxjs';
import { followOtherWindows } from '../account/followOtherWindows.ts';
import { SessionState } from '../account/SessionState.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { BuildErrorFallback } from '../ui/elements/BuildErrorBoundary.tsx';
import { StartupSplash } from '../ui/elements/StartupSplash.tsx';
import { BackStops } from '../ui/layout/BackStops.ts';
import { ModalHost } from '../ui/layout/ModalHost.tsx';
import { dismissAllModals } from '../ui/layout/modals.ts';
import { ToastHost } from '../ui/toasts/ToastHost.tsx';
import { PageDidNotLoad } from './PageDidNotLoad.tsx';
import { letPagesSlide, usePageSlide } from './pageSlide.ts';
import { guard, pageForWhoIsIn } from './routeGuard.ts';

/** A page comes with its own script when it is first opened. */
function page(path: string, load: () => Promise<ComponentType>): RouteObject {
  return {
    path,
    lazy: loaded(load),
    // Stands in for a page that can't be drawn, until the person goes on to another.
    ErrorBoundary: BuildErrorFallback,
  };
}

/** The router shows nothing at all in place of a page that it could not load. */
const loaded = (load: () => Promise<ComponentType>) => async () => ({
  Component: await load().catch(() => PageDidNotLoad),
});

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
  {
    lazy: loaded(async () => (await import('./shell/SignedInPages.tsx')).SignedInPages),
    ErrorBoundary: BuildErrorFallback,
    children: [
      page('/ptt', async () => (await import('../home/PttHomeShell.tsx')).PttHomeShell),
      page('/select', async () => (await import('../talk/ChannelSelectionPage.tsx')).ChannelSelectionPage),
      page('/participants', async () => (await import('../talk/participants/Participants.tsx')).Participants),
    ],
  },
];

/** What the pages have from the app around them. */
export interface OpenApp {
  readonly router: AppRouter;
  /** Ends when the app is stopped, for a newer version for example. */
  readonly whileOpen: Subscription;
}

/** A page, and what lies over it. */
function EveryPage() {
  const [app] = useState<OpenApp>(() => ({ router: getGoRouter(), whileOpen: new Subscription() }));
  useEffect(() => () => app.whileOpen.unsubscribe(), [app]);
  useBlocker(({ historyAction }) => historyAction === 'POP' && BackStops.offer());
  usePageSlide();
  return (
    <>
      <Outlet context={app} />
      <ModalHost />
      <ToastHost />
    </>
  );
}

export type AppRouter = ReturnType<typeof makeRouter>;

let router: AppRouter | undefined;

/** One router for the life of the page, also when the start-up shows the app anew. */
export function getGoRouter(): AppRouter {
  router ??= makeRouter();
  return router;
}

function makeRouter() {
  const router = createBrowserRouter([
    {
      Component: EveryPage,
      ErrorBoundary: BuildErrorFallback,
      HydrateFallback: StartupSplash,
      loader({ request }) {
        const instead = guard(prefs(), new URL(request.url));
        return instead ? redirect(instead) : null;
      },
      shouldRevalidate: () => true,
      children: pages,
    },
  ]);
  let page = router.state.location.pathname;
  router.subscribe(({ location }) => {
    if (location.pathname !== page) dismissAllModals();
    page = location.pathname;
  });
  // A sign-in that begins or ends somewhere else may close the page that is open.
  SessionState.instance.subscribe(() => void router.revalidate());
  followOtherWindows(prefs(), () => {
    const instead = pageForWhoIsIn(prefs(), router.state.location.pathname);
    if (instead) void router.navigate(instead, { replace: true });
  });
  return letPagesSlide(router, ['/auth', '/server_setup']);
}
