import { filter, fromEvent, map, type Observable } from 'rxjs';

/** The ports that the Android host hands to its page. Some hosts do it again in the middle of a visit. */
export const hostPorts = (page: Pick<Window, 'addEventListener' | 'removeEventListener'>) =>
  (fromEvent(page, 'message') as Observable<MessageEvent<unknown>>).pipe(
    // The web view's own message has neither window nor origin; one from a frame or another page has both.
    filter(({ source, origin, data }) => source === null && origin === '' && data === 'corvane-host'),
    map(({ ports }) => ports[0]),
    filter((port) => port !== undefined),
  );
