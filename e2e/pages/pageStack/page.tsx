/*
 * Builds a tiny app around the real page stack, with a frame, a few addressed pages and pages
 * pushed by name, and puts its controls on window as stage. The outcome of each pushed page,
 * sheet, question and back stop is written to the shared list heard, which the test reads and
 * empties. Pages with an address go through the router, while pushed ones are opened by pushPage
 * and closed through the functions kept in closers.
 */
import '../../../src/ui/theme/theme.css';
import { useEffect } from 'react';
import { createRoot } from 'react-dom/client';
import { createBrowserRouter } from 'react-router';
import { RouterProvider } from 'react-router/dom';
import { BackStops } from '../../../src/ui/layout/BackStops.ts';
import { ModalHost } from '../../../src/ui/layout/ModalHost.tsx';
import { showDialog, showSheetOrDialog } from '../../../src/ui/layout/modals.ts';
import { followPages } from '../../../src/ui/pages/followPages.ts';
import { PageStack } from '../../../src/ui/pages/PageStack.tsx';
import { Pages } from '../../../src/ui/pages/Pages.ts';
import { type ClosePage, pushPage } from '../../../src/ui/pages/pushPage.ts';
import { useIsInFront } from '../../../src/ui/pages/thisPage.ts';

/**
 * When the page is not in front, undefined leaves the attribute out altogether, so that a search
 * for data-in-front finds just the page on top.
 */
function Named({ name }: { name: string }) {
  return (
    <main data-in-front={useIsInFront() || undefined}>
      <h1>{name}</h1>
      <input aria-label={`Note on ${name}`} />
    </main>
  );
}

function ask(): void {
  const question = (close: (answer: string) => void) => (
    <button type="button" onClick={() => close('yes')}>
      Yes
    </button>
  );
  void showDialog(question, { label: 'Call?' }).then((answer) => heard.push(`answer: ${answer}`));
}

/** What it shows has ended while it was on its way. */
function Over() {
  // void keeps the result of leave() from being returned, since React would take a returned value
  // for the effect's clean-up function.
  useEffect(() => void Pages.leave('/over'), []);
  return <Named name="over" />;
}

/**
 * An entry stays here after its page has closed, which lets a test close the same page twice.
 */
const closers = new Map<string, ClosePage<string>>();
const heard: string[] = [];

/** Takes one back press. */
function once(name: string, add: typeof BackStops.add): void {
  // The stop removes itself when it is first used, so the next Back goes to whatever lies beneath.
  // Returning true says that this press has been dealt with.
  const remove = add(() => {
    remove();
    heard.push(name);
    return true;
  });
}

const stage = {
  Pages,
  heard,
  ask,
  push(name: string): void {
    void pushPage<string>(
      (close) => {
        closers.set(name, close);
        return <Named name={name} />;
      },
      { name },
    ).then((result) => heard.push(`${name}: ${result}`));
  },
  // A name that was never pushed has no closer, and the call then does nothing.
  close: (name: string, result?: string) => closers.get(name)?.(result),
  sheet: () => void showSheetOrDialog(() => 'A sheet', { label: 'Sheet' }).then(() => heard.push('sheet')),
  stop: () => once('stop', BackStops.add),
  frameStop: () => once('frame', BackStops.addForTheFrame),
};
export type Stage = typeof stage;
Object.assign(window, { stage });

const router = followPages(
  () =>
    createBrowserRouter([
      {
        element: (
          <>
            <PageStack>
              <Named name="frame" />
            </PageStack>
            <ModalHost />
          </>
        ),
        // There is nothing to load, but with shouldRevalidate always true the loader runs again on
        // each navigation.
        loader: () => null,
        shouldRevalidate: () => true,
        children: [
          { path: '/ptt', element: null },
          ...['map', 'alarm'].map((name) => ({ path: `/${name}`, element: <Named name={name} /> })),
          { path: '/over', element: <Over /> },
        ],
      },
    ]),
  (path) => ({ slides: path === '/map' }),
);
createRoot(document.getElementById('root') ?? document.body).render(
  <RouterProvider router={router} useTransitions={false} />,
);
