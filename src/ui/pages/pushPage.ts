import type { ReactNode } from 'react';
import { openPages, setOpenPages } from './openPages.ts';

/** Closes this page, wherever it lies by now. Only the first call counts. */
export type ClosePage<T> = (result?: T) => void;

export interface PushOptions {
  /** What `Pages.top` calls it. */
  name?: string;
  /** False for a page that is there at once. */
  slides?: boolean;
  /** For a page that comes without the person's doing: the sheets that are open wait under it. */
  opensByItself?: boolean;
}

let nextId = 0;

/** Opens a page without an address over all others. Gives nothing when Back closed it, or the account went. */
export function pushPage<T = void>(
  build: (close: ClosePage<T>) => ReactNode,
  { name, slides = true, opensByItself = false }: PushOptions = {},
): Promise<T | undefined> {
  return new Promise((resolve) => {
    const key = `pushed-${nextId++}`;
    let isClosed = false;
    const close: ClosePage<T> = (result) => {
      if (isClosed) return;
      isClosed = true;
      setOpenPages(openPages.value.filter((page) => page.key !== key));
      resolve(result);
    };
    const content = build(close);
    if (isClosed) return;
    setOpenPages([
      ...openPages.value,
      { kind: 'pushed', key, name, slides, opensByItself, content, dismiss: () => close() },
    ]);
  });
}
