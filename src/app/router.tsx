import { type ComponentType, useEffect, useState } from 'react';
import { createBrowserRouter, matchPath, Outlet, type RouteObject, replace } from 'react-router';
import { Subscription } from 'rxjs';
import { SessionState } from '../account/SessionState.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { routes as calls } from '../calls/routes.ts';
import { routes as entry } from '../entry/routes.ts';
import { routes as headset } from '../headset/routes.ts';
import { frame } from '../home/routes.ts';
import { routes as inbox } from '../inbox/routes.ts';
import { routes as map } from '../map/routes.ts';
import { routes as notices } from '../notices/routes.ts';
import { routes as settings } from '../settings/routes.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { routes as talk } from '../talk/routes.ts';
import { BuildErrorFallback } from '../ui/elements/BuildErrorBoundary.tsx';
import { StartupSplash } from '../ui/elements/StartupSplash.tsx';
import { WhenLoaded } from '../ui/elements/WhenLoaded.tsx';
import { LaterCode } from '../ui/LaterCode.ts';
import { ModalHost } from '../ui/layout/ModalHost.tsx';
import { followPages } from '../ui/pages/followPages.ts';
import type { PageRoute } from '../ui/pages/PageRoute.ts';
import { PageStack } from '../ui/pages/PageStack.tsx';
import { Pages } from '../ui/pages/Pages.ts';
import { ToastHost } from '../ui/toasts/ToastHost.tsx';
import { PageDidNotLoad } from './PageDidNotLoad.tsx';
import { letPagesSlide, usePageSlide } from './pageSlide.ts';
import { guard, whereTheAppBegins } from './routeGuard.ts';
import { SupportIndicator } from './SupportIndicator.tsx';

/** They stand in the frame's place. */
const alone = entry;
/** Each subject's pages for signed-in people. */
const overTheFrame = [...calls, ...notices, ...inbox, ...talk, ...map, ...headset, ...settings];

function page({ path, load }: PageRoute): RouteObject {
  return {
    path,
    lazy: loaded(load),
    // Stands in for a page that can't be drawn, until the person goes on to another.
    ErrorBoundary: BuildErrorFallback,
  };
}

/** The router shows nothing at all in place of a page that it could not load, and asks for it only once. */
const loaded = (load: () => Promise<ComponentType>) => () =>
  load().then(
    (Component) => ({ Component }),
    () => ({ element: <LatePage later={new LaterCode(load)} /> }),
  );

function LatePage({ later }: { later: LaterCode<ComponentType> }) {
  return (
    <WhenLoaded later={later} meanwhile={<PageDidNotLoad />}>
      {(Page) => <Page />}
    </WhenLoaded>
  );
}

export const pages: RouteObject[] = [
  {
    element: (
      <PageStack>
        <Outlet />
      </PageStack>
    ),
    children: alone.map(page),
  },
  {
    lazy: loaded(async () => (await import('./shell/SignedInPages.tsx')).SignedInPages),
    ErrorBoundary: BuildErrorFallback,
    children: [
      {
        lazy: loaded(frame.load),
        ErrorBoundary: BuildErrorFallback,
        children: [{ path: frame.path, element: null }, ...overTheFrame.map(page)],
      },
    ],
  },
];

/** What the pages have from the app around them. */
export interface OpenApp {
  /** Ends when the app is stopped, for a newer version for example. */
  readonly whileOpen: Subscription;
}

/** A page, and what lies over it. */
function EveryPage() {
  const [app] = useState<OpenApp>(() => ({ whileOpen: new Subscription() }));
  useEffect(() => () => app.whileOpen.unsubscribe(), [app]);
  usePageSlide();
  return (
    <>
      <Outlet context={app} />
      <ModalHost />
      <ToastHost />
      <SupportIndicator />
    </>
  );
}

type AppRouter = ReturnType<typeof makeRouter>;

let router: AppRouter | undefined;

/** One router for the life of the page, also when the start-up shows the app anew. */
export function getGoRouter(): AppRouter {
  router ??= makeRouter();
  return router;
}

function makeRouter() {
  const routes: RouteObject[] = [
    {
      Component: EveryPage,
      ErrorBoundary: BuildErrorFallback,
      HydrateFallback: StartupSplash,
      loader({ request, params }) {
        const url = new URL(request.url);
        const isForTheEntry = url.pathname === '/' || '*' in params;
        const instead = guard(prefs(), url) ?? (isForTheEntry ? whereTheAppBegins(prefs()) : null);
        // Back would otherwise lead to the refused address, and from there to the same page again.
        return instead && instead !== url.pathname ? replace(instead) : null;
      },
      shouldRevalidate: () => true,
      // The guard sees only addresses that some route takes.
      children: [...pages, { path: '*', element: null }],
    },
  ];
  const router = followPages(
    () => createBrowserRouter(routes),
    (path) => [frame, ...overTheFrame].find((route) => matchPath(route.path, path)),
  );
  AccountVisit.current.subscribe((visit) => visit?.add(Pages.closeAll));
  // A sign-in that begins or ends somewhere else may close the page that is open.
  SessionState.instance.subscribe(() => void router.revalidate());
  return letPagesSlide(
    router,
    alone.filter(({ slides }) => slides).map(({ path }) => path),
  );
}
