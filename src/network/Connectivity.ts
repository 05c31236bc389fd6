import { defer, distinctUntilChanged, EMPTY, fromEvent, map, merge, type Observable, startWith } from 'rxjs';

/** How the device is connected. Where the browser tells no more than that it is, this says `other`. */
export type ConnectivityKind = 'wifi' | 'mobile' | 'ethernet' | 'bluetooth' | 'other' | 'none';

declare global {
  interface Navigator {
    /** Browsers on phones know the kind of network, those on computers don't. */
    readonly connection?: EventTarget & { readonly type?: string };
  }
}

const kinds = new Map<string | undefined, ConnectivityKind>([
  ['wifi', 'wifi'],
  ['cellular', 'mobile'],
  ['ethernet', 'ethernet'],
  ['bluetooth', 'bluetooth'],
  ['none', 'none'],
]);

function current(): ConnectivityKind {
  return navigator.onLine ? (kinds.get(navigator.connection?.type) ?? 'other') : 'none';
}

/** The kind now, then every change of it. */
const changes: Observable<ConnectivityKind> = defer(() =>
  merge(
    fromEvent(window, 'online'),
    fromEvent(window, 'offline'),
    navigator.connection ? fromEvent(navigator.connection, 'change') : EMPTY,
  ).pipe(startWith(null), map(current), distinctUntilChanged()),
);

export const Connectivity = { current, changes };
