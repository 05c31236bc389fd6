import { useLayoutEffect } from 'react';
import {
  type createBrowserRouter,
  matchPath,
  type RouterNavigateOptions,
  resolvePath,
  type To,
  useLocation,
  useNavigationType,
  useViewTransitionState,
} from 'react-router';
import './pageSlide.css';

type Router = ReturnType<typeof createBrowserRouter>;

let isSliding = false;
/** The key of the page that was opened last, and may have still to be drawn. */
let latest = '';

/** Pages of these paths slide in from the right, whatever opens them. The router itself slides them out again. */
export function letPagesSlide<R extends Router>(router: R, paths: readonly string[]): R {
  const { navigate, subscribe } = router;
  const slides = (to: To | null) =>
    to !== null && paths.some((path) => matchPath(path, resolvePath(to).pathname));
  return Object.assign(router, {
    navigate: (to: To | number | null, options?: RouterNavigateOptions) =>
      typeof to === 'number' ? navigate(to) : navigate(to, { ...options, viewTransition: slides(to) }),

    // A browser that is busy begins a slide late, and would draw its page over one that came after it. So whatever page
    // comes during a slide slides as well, when it is its turn.
    subscribe(listener: Parameters<Router['subscribe']>[0]) {
      let currentLocation = router.state.location;
      return subscribe((state, options) => {
        const { location: nextLocation } = state;
        latest = nextLocation.key;
        const mustWait = isSliding && nextLocation !== currentLocation;
        const viewTransitionOpts =
          options.viewTransitionOpts ?? (mustWait ? { currentLocation, nextLocation } : undefined);
        // Begun in passing, a slide that another overtakes at once never ends, and the app stands still.
        listener(state, viewTransitionOpts ? { ...options, viewTransitionOpts, flushSync: true } : options);
        isSliding ||= options.viewTransitionOpts !== undefined;
        currentLocation = nextLocation;
      });
    },
  });
}

/** Tells the style sheet which way the page slides, for as long as it does. */
export function usePageSlide(): void {
  const location = useLocation();
  const slides = useViewTransitionState(location);
  const way = useNavigationType() === 'POP' ? 'out' : 'in';
  useLayoutEffect(() => {
    // A slide that another has overtaken ends before that one begins.
    if (location.key === latest) isSliding = slides;
  }, [slides, location]);
  useLayoutEffect(() => {
    if (!slides) return;
    document.documentElement.dataset.pageSlides = way;
    return () => {
      delete document.documentElement.dataset.pageSlides;
    };
  }, [slides, way]);
}
