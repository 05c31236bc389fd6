import { defer, filter, map, merge, type Observable } from 'rxjs';
import { hostLink, whatItSaid } from '../HostLink.ts';
import { readBool, readText } from '../readers.ts';

const name = 'corvane/app_links';

/** The link that opened the app, and those that come while it runs. A browser has its links in the page's address. */
export const appLinks: Observable<string> = merge(
  hostLink.events(name),
  defer(() => hostLink.takeKept(name, 'consumeInitialLink')),
).pipe(
  map(readText),
  filter((link) => link !== null),
);

/** Whether an app of the phone took the address; null without an answer. */
export async function openInAnotherApp(address: string): Promise<boolean | null> {
  return readBool(whatItSaid(await hostLink.call(name, 'openInAnotherApp', { address })));
}
