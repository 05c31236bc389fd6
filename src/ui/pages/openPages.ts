import type { ReactNode } from 'react';
import { BehaviorSubject } from 'rxjs';
import { allModals, showModalsOf } from '../layout/modals.ts';

interface AnyPage {
  readonly key: string;
  readonly slides: boolean;
  /** Without the person's doing. What they had open waits under it, as they left it. */
  readonly opensByItself: boolean;
}

/** Its key is that of the router's location. */
export interface AddressedPage extends AnyPage {
  readonly kind: 'addressed';
  readonly path: string;
}

export interface PushedPage extends AnyPage {
  readonly kind: 'pushed';
  readonly name: string | undefined;
  readonly content: ReactNode;
  /** Closes it without a result. */
  readonly dismiss: () => void;
}

export type OpenPage = AddressedPage | PushedPage;

/** What lies over the frame, the topmost last. `PageStack` draws it, and the browser's history follows it. */
export const openPages = new BehaviorSubject<readonly OpenPage[]>([]);

/** Also under other pages. */
export const isPageOpen = (path: string): boolean =>
  openPages.value.some((page) => page.kind === 'addressed' && page.path === path);

export function setOpenPages(pages: readonly OpenPage[]): void {
  const before = openPages.value.at(-1);
  const front = pages.at(-1);
  // Sheets and questions go with their page, and when the person opens another one over it.
  const isLeft = front !== before && !front?.opensByItself;
  const hasGone = (key: string) => key !== '' && !pages.some((page) => page.key === key);
  for (const { page, options, dismiss } of allModals.value) {
    if (hasGone(page) ? !options.outlastsItsPage : isLeft && page === (before?.key ?? '')) dismiss();
  }
  openPages.next(pages);
  showModalsOf(front?.key ?? '', hasGone);
}

/** A page that was pushed with this name, wherever it lies by now. */
export function bringToFront(name: string): void {
  const pages = openPages.value;
  const page = pages.findLast((one) => one.kind === 'pushed' && one.name === name);
  if (page && page !== pages.at(-1)) setOpenPages([...pages.filter((one) => one !== page), page]);
}

export function dismissPushedPages(): void {
  for (const page of openPages.value.toReversed()) if (page.kind === 'pushed') page.dismiss();
}
