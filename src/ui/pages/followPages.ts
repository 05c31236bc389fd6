import type { DataRouter } from 'react-router';
import { BackStops } from '../layout/BackStops.ts';
import { openModals } from '../layout/modals.ts';
import { openPages } from './openPages.ts';
import { PageHistory } from './PageHistory.ts';
import { Pages, type RouteOf } from './Pages.ts';

/** Makes the window's router, and ties the open pages to it, to the history and to the Escape key. */
export function followPages(makeRouter: () => DataRouter, routeOf: RouteOf): DataRouter {
  const history = new PageHistory();
  const router = makeRouter();
  history.follow(router);
  Pages.follow(router, {
    routeOf,
    stepBack: () => history.stepBack(),
    wentForward: () => history.wentForward,
  });

  // A sheet hears Escape by itself, and is gone by the time the key has come up to the window.
  let wasForASheet = false;
  window.addEventListener('keydown', () => (wasForASheet = openModals.value.length > 0), { capture: true });
  window.addEventListener('keydown', ({ key, repeat, isComposing, defaultPrevented }) => {
    if (key !== 'Escape' || repeat || isComposing || defaultPrevented || wasForASheet) return;
    if (openPages.value.length > 0) Pages.back();
    else BackStops.offer();
  });
  return router;
}
