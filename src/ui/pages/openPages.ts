import type { ReactNode } from 'react';
import { BehaviorSubject } from 'rxjs';
import { dismissAllModals } from '../layout/modals.ts';

export interface AddressedPage {
  readonly kind: 'addressed';
  /** The key of the router's location. */
  readonly key: string;
  readonly path: string;
  readonly slides: boolean;
  /** False after Forward, a reload or a link. */
  readonly wasOpenedByTheApp: boolean;
}

export interface PushedPage {
  readonly kind: 'pushed';
  readonly key: string;
  readonly name: string | undefined;
  readonly slides: boolean;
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
  // What was asked on a page must not lie over another.
  if (pages.at(-1) !== openPages.value.at(-1)) dismissAllModals();
  openPages.next(pages);
}

export function dismissPushedPages(): void {
  for (const page of openPages.value.toReversed()) if (page.kind === 'pushed') page.dismiss();
}
