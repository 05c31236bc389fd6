import type { ReactNode } from 'react';
import { BehaviorSubject } from 'rxjs';
import { BaseResponsiveFramework } from './AppResponsive.ts';

/** Closes the modal, with what it answers; without an answer it counts as dismissed. */
export type CloseModal<T> = (result?: T) => void;

export interface ModalOptions {
  /** What a screen reader calls the modal. Not needed where the content holds a `ModalTitle`. */
  label?: string;
  /** False for a modal that only the app itself takes away: no Escape, back press, swipe or tap outside. */
  dismissible?: boolean;
  /** The app opens it unasked, so nobody is in the middle of anything there. */
  opensByItself?: boolean;
  /** Stays when its page closes, as that of a call does when the other side hangs up. */
  outlastsItsPage?: boolean;
  /** Names the modal for the code that watches what lies over a page. */
  routeName?: string;
}

export interface AdaptiveModalOptions extends ModalOptions {
  /** The dialog's widest, in pixels. */
  maxWidth?: number;
}

export interface DialogOptions extends AdaptiveModalOptions {
  barrierColor?: string;
  /** False where a tap beside the dialog must not close it. Back and Escape still do. */
  barrierDismissible?: boolean;
  /** Somebody calls for help: it takes their answer from the first moment, and no tap beside it for one. */
  isForHelp?: boolean;
}

export interface FullScreenOptions extends ModalOptions {
  /** Lies over the page, and under what is shown. */
  barrierColor?: string;
}

export interface SheetOptions extends ModalOptions {
  /** May the sheet grow over more than half of the window? */
  isScrollControlled?: boolean;
  showDragHandle?: boolean;
  backgroundColor?: string;
  barrierColor?: string;
  /** How far the top corners are rounded, in pixels. */
  corner?: number;
  /** For a sheet that is dragged between heights, each a share of the window's. Its opener may set `height` too. */
  snapping?: { readonly heights: number[]; readonly height: BehaviorSubject<number> };
}

export interface OpenModal {
  readonly id: number;
  /** The key of the page that it lies over: the one it was opened on, or the next below when that has gone. */
  page: string;
  readonly kind: 'dialog' | 'sheet' | 'fullScreen';
  readonly options: DialogOptions & SheetOptions;
  readonly content: ReactNode;
  /** Closes it without an answer, unless it can't be dismissed. */
  readonly dismiss: () => void;
}

/** Also those of covered pages. They wait as they were left, and come back with their page. */
export const allModals = new BehaviorSubject<readonly OpenModal[]>([]);
/** What lies over the page in front, the topmost last. `ModalHost` draws it. */
export const openModals = new BehaviorSubject<readonly OpenModal[]>([]);
/** None while only the frame, or a page in its place, is there. */
let pageInFront = '';
let nextId = 0;

/** A dialog where the window has room for one, else a bottom sheet. */
export function showAdaptiveModal<T = void>(
  build: (close: CloseModal<T>) => ReactNode,
  options: AdaptiveModalOptions = {},
): Promise<T | undefined> {
  return BaseResponsiveFramework.isSmallThanTablet()
    ? show('sheet', build, { isScrollControlled: true, showDragHandle: true, ...options })
    : show('dialog', build, options);
}

/** Always a bottom sheet, whatever the window's width. */
export function showSheetOrDialog<T = void>(
  build: (close: CloseModal<T>) => ReactNode,
  options: SheetOptions = {},
): Promise<T | undefined> {
  return show('sheet', build, options);
}

/** Always a dialog in the middle, whatever the window's width: for a short question or a wait. */
export function showDialog<T = void>(
  build: (close: CloseModal<T>) => ReactNode,
  options: DialogOptions = {},
): Promise<T | undefined> {
  return show('dialog', build, options);
}

/** The whole window, with nothing but the barrier's colour behind the content: for looking at pictures. */
export function showFullScreen<T = void>(
  build: (close: CloseModal<T>) => ReactNode,
  options: FullScreenOptions = {},
): Promise<T | undefined> {
  return show('fullScreen', build, options);
}

/** For a back press: takes the topmost modal away. True when the press was meant for one. */
export function dismissTopModal(): boolean {
  const top = openModals.value.at(-1);
  top?.dismiss();
  return top !== undefined;
}

export function dismissAllModals(): void {
  for (const modal of allModals.value) modal.dismiss();
}

/** Said by the open pages, each time another one is in front. */
export function showModalsOf(page: string, hasGone: (page: string) => boolean): void {
  pageInFront = page;
  for (const modal of allModals.value) if (hasGone(modal.page)) modal.page = page;
  setModals(allModals.value);
}

/** A question for help may wait under a page that has opened since. Whoever asks for help again wants to answer it. */
export function bringWhatIsForHelpToFront(): void {
  for (const modal of allModals.value) if (modal.options.isForHelp) modal.page = pageInFront;
  setModals(allModals.value);
}

function setModals(all: readonly OpenModal[]): void {
  allModals.next(all);
  // What can't be dismissed holds the whole app.
  openModals.next(all.filter(({ page, options }) => page === pageInFront || options.dismissible === false));
}

function show<T>(
  kind: OpenModal['kind'],
  build: (close: CloseModal<T>) => ReactNode,
  options: OpenModal['options'],
): Promise<T | undefined> {
  return new Promise((resolve) => {
    const id = nextId++;
    const close: CloseModal<T> = (result) => {
      setModals(allModals.value.filter((modal) => modal.id !== id));
      resolve(result);
    };
    const dismiss = () => {
      if (options.dismissible !== false) close();
    };
    const content = build(close);
    setModals([...allModals.value, { id, page: pageInFront, kind, options, content, dismiss }]);
  });
}
