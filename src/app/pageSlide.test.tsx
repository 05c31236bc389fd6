// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { createBrowserRouter, Outlet } from 'react-router';
import { RouterProvider } from 'react-router/dom';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { letPagesSlide, usePageSlide } from './pageSlide.ts';

/** The slides that the browser has still to begin. */
const waiting: (() => void)[] = [];
/**
 * Slides asked for whose update has not finished yet. Like the queue above, it isn't reset between
 * tests, so each test has to begin all the slides it caused.
 */
let underWay = 0;
let router: ReturnType<typeof createBrowserRouter>;

function Page() {
  usePageSlide();
  return <Outlet />;
}

beforeEach(() => {
  // jsdom has no view transitions. This one holds the update back until a test takes it from the
  // queue, as a browser may take its time before it begins. One promise serves for all three
  // stages, so a slide is over once its update is done.
  document.startViewTransition = (update) => {
    const ready = new Promise<void>((resolve) => {
      waiting.push(() => resolve(typeof update === 'function' ? update() : undefined));
    });
    underWay++;
    void ready.then(() => underWay--);
    const types: ViewTransition['types'] = new Set<string>();
    return { finished: ready, ready, updateCallbackDone: ready, skipTransition() {}, types };
  };
  const paths = ['/', '/plain', '/sliding'];
  const children = paths.map((path) => ({ path, element: `at ${path}` }));
  // The page is a layout around the three paths, so its hook stays mounted while they change. The
  // browser history outlasts a test: the second one ends at /plain, and the third begins there.
  router = letPagesSlide(createBrowserRouter([{ element: <Page />, children }]), ['/sliding']);
  render(<RouterProvider router={router} useTransitions={false} />);
});
afterEach(cleanup);

const goTo = (to: string | number) =>
  act(async () => {
    if (typeof to === 'string') await router.navigate(to);
    else
      await new Promise((done) => {
        // Going back by a number is finished by a later event of the history, so awaiting navigate
        // would be too early. This waits for the router to be idle and then unsubscribes.
        const stop = router.subscribe(({ navigation }) => navigation.state === 'idle' && done(stop()));
        void router.navigate(to);
      });
  });

/** Lets the browser catch up. Gives how many slides it has shown. */
async function slid(): Promise<number> {
  let count = 0;
  // The length is looked at anew each time round, so slides that are queued while another is drawn
  // are begun and counted too.
  for (; waiting.length > 0; count++) await act(async () => waiting.shift()?.());
  return count;
}

it('slides a page in whoever opens it, and out on the way back', async () => {
  const slides: [string, number][] = [];
  for (const to of ['/plain', '/sliding?add=1', -1, -1]) {
    await goTo(to);
    slides.push([router.state.location.pathname, await slid()]);
  }
  expect(slides).toEqual([
    ['/plain', 0],
    ['/sliding', 1],
    ['/plain', 1],
    ['/', 0],
  ]);
});

it('shows the latest page, however late the browser begins to slide', async () => {
  await goTo('/sliding');
  await goTo('/plain');
  await slid();
  await screen.findByText('at /plain');
});

it('shows the latest page, also where it comes between two slides', async () => {
  await goTo('/sliding');
  await goTo('/plain');
  // Begins just the oldest slide. The next page then arrives while others may still be waiting.
  await act(async () => waiting.shift()?.());
  await goTo('/');
  await slid();
  await screen.findByText('at /');
});

it('ends a slide that another page overtakes as it begins', async () => {
  // It would have React draw all at once.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false);
  onTestFinished(() => void vi.unstubAllGlobals());
  // Lets the second page come after none to three turns of the event loop, so that it meets the
  // first slide at different points of its beginning.
  for (const turnsLater of [0, 1, 2, 3]) {
    await router.navigate('/sliding');
    for (let turn = 0; turn < turnsLater; turn++) await new Promise(setImmediate);
    await router.navigate('/plain');
    await vi.waitFor(() => {
      // Repeated at each try, as React may ask for another slide after the last ones have begun.
      for (const begin of waiting.splice(0)) begin();
      // Both must hold at the same moment: the latest page is on the screen, and no slide is left
      // unfinished.
      expect([screen.queryByText('at /plain') !== null, underWay]).toEqual([true, 0]);
    });
  }
});
