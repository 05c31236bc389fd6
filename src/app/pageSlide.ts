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

/** Pages of these paths slide in from the right, whoever opens them. The router itself slides them out again. */
export function letPagesSlide<R extends Router>(router: R, paths: readonly string[]): R {
  const { navigate } = router;
  const slides = (to: To | null) =>
    to !== null && paths.some((path) => matchPath(path, resolvePath(to).pathname));
  return Object.assign(router, {
    navigate: (to: To | number | null, options?: RouterNavigateOptions) =>
      typeof to === 'number' ? navigate(to) : navigate(to, { ...options, viewTransition: slides(to) }),
  });
}

/** Tells the style sheet which way the page slides, for as long as it does. */
export function usePageSlide(): void {
  const slides = useViewTransitionState(useLocation());
  const way = useNavigationType() === 'POP' ? 'out' : 'in';
  useLayoutEffect(() => {
    if (!slides) return;
    document.documentElement.dataset.pageSlides = way;
    return () => {
      delete document.documentElement.dataset.pageSlides;
    };
  }, [slides, way]);
}
