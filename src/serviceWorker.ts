/*
 * Keeps the app's own files, so that it opens without a network; nothing that a server says about anybody.
 *
 * With a network, the page is always the server's newest one. Everything else that a page loads has its content in its
 * name, so it can be taken from wherever it was kept, and no page ever runs with the parts of another version.
 *
 * It also hears presses on the app's notifications, and hands them to the living window, or takes a "no" to the server
 * where none is open; and it lets a page answer its own player's requests for a video that is still arriving.
 */

import { callNoticePressedInBackground } from './alerts/unseen/callNoticePressedInBackground.ts';
import { openWithoutTheApp } from './alerts/unseen/openWithoutTheApp.ts';
import { isOwnAddress } from './app/isOwnAddress.ts';
import { atMost } from './host/atMost.ts';
import type { LivingLock, PressCache, PressNews, ShownData } from './host/notifications/workerWords.ts';
import type { ArrivingPath, VideoAnswer, VideoQuestion, VideosOnly } from './media/videos/workerWords.ts';

/** A page's types leave these out. */
interface ExtendableEvent {
  waitUntil(work: Promise<unknown>): void;
}
interface FetchEvent extends ExtendableEvent {
  readonly request: Request;
  /** Empty when a page is being opened. */
  readonly clientId: string;
  /** Whose page that will be. */
  readonly resultingClientId: string;
  respondWith(answer: Promise<Response>): void;
}
interface NotificationEvent extends ExtendableEvent {
  readonly notification: { readonly data: ShownData; close(): void };
  /** Empty for a press on the notification itself. */
  readonly action: string;
}
interface WordFromAPage extends ExtendableEvent {
  readonly data: unknown;
  readonly source: WindowClient | null;
}
interface WindowClient {
  readonly id: string;
  readonly url: string;
  focus(): Promise<unknown>;
  postMessage(news: PressNews | VideoQuestion, ports?: MessagePort[]): void;
}
declare const self: {
  readonly clients: {
    claim(): Promise<void>;
    get(id: string): Promise<WindowClient | undefined>;
    matchAll(which: { includeUncontrolled: true }): Promise<readonly WindowClient[]>;
    openWindow(address: string): Promise<unknown>;
  };
  readonly registration: { readonly installing: unknown; readonly active: unknown };
  addEventListener(type: 'notificationclick', listener: (event: NotificationEvent) => void): void;
  addEventListener(type: 'install' | 'activate', listener: (event: ExtendableEvent) => void): void;
  addEventListener(type: 'message', listener: (event: WordFromAPage) => void): void;
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void;
};

/**
 * The build writes it in: the files of this version with their digests, and the script that its page begins with. A
 * picture that may be another one has no digest.
 */
declare const built: { readonly entry: string; readonly files: Readonly<Record<string, string | null>> };

const page = '/';
const ofTheApp = 'corvane-app:';
const thisVersion = ofTheApp + built.entry;
/** Somebody who opens the app in a dead spot has no time to lose. */
const patience = 3_000;
const pressCache: PressCache = 'corvane-pressed';
const livingLock: LivingLock = 'corvane_living_window';
const arrivingPath: ArrivingPath = '/arriving-video/';
const videosOnly: VideosOnly = '?videos-only';
const keepsTheApp = location.search !== videosOnly;
const longestAnswer = 10_000;
const longestFirstInstall = 8_000;

self.addEventListener('install', (event) => keepsTheApp && event.waitUntil(install()));
self.addEventListener('activate', (event) => event.waitUntil(forgetOtherVersions()));
self.addEventListener('notificationclick', (event) => event.waitUntil(handOverThePress(event)));
self.addEventListener('message', (event) => event.waitUntil(noteTheLivingWindow(event)));
self.addEventListener('fetch', (event) => {
  const { method, mode, url } = event.request;
  const { origin, pathname } = new URL(url);
  if (method !== 'GET' || origin !== location.origin) return;
  if (pathname.startsWith(arrivingPath)) return event.respondWith(fromThePage(event, pathname));
  if (!keepsTheApp) return;
  if (mode === 'navigate') {
    if (isOwnAddress(pathname)) event.respondWith(newestPage(event));
  } else if (pathname.startsWith('/assets/')) {
    event.respondWith(kept(event.request));
  } else if (pathname in built.files) {
    event.respondWith(besideThePage(event.request, pathname));
  }
});

/**
 * Without a worker a browser shows no notifications, so the first one is there whatever it could keep, and later starts
 * bring the rest. A newer one gives up, and the one before it goes on.
 */
async function install(): Promise<void> {
  const keeping = keepThisVersion();
  if (self.registration.active) await keeping;
  else await atMost(longestFirstInstall, keeping, undefined).catch(() => {});
}

async function keepThisVersion(): Promise<void> {
  const response = await fetch(page, { cache: 'no-store' });
  if (!(await isOfThisVersion(response))) throw new Error('The server has a newer version already.');
  await keepWith(response);
}

async function keepWith(response: Response): Promise<void> {
  const cache = await caches.open(thisVersion);
  // One by one, since some servers refuse whoever asks for much at once.
  for (const file of Object.entries(built.files)) await keepFile(cache, file);
  // The last one: where there is a page, there is all that it needs.
  await cache.put(page, response);
  // Only the version that was served last opens, also when that is an earlier one again.
  for (const name of await otherVersions()) await (await caches.open(name)).delete(page);
}

/** Only what its name says: a server that is being updated, or that knows no such file, may answer with something else. */
async function keepFile(cache: Cache, [path, integrity]: [string, string | null]): Promise<void> {
  if (integrity === null) return keepPicture(cache, path);
  // An earlier try has brought it. Only these files have their content in their names.
  if (path.startsWith('/assets/') && (await cache.match(path, { ignoreVary: true }))) return;
  await cache
    .add(new Request(path, { integrity }))
    // The browser may have kept that other answer for good.
    .catch(() => cache.add(new Request(path, { integrity, cache: 'reload' })))
    .catch((error) => {
      // The app opens without its sounds.
      if (!path.endsWith('.wav')) throw error;
    });
}

/** The app does without it. */
async function keepPicture(cache: Cache, path: string): Promise<void> {
  const answer = await fetch(path, { cache: 'no-cache' });
  const isPicture = answer.ok && answer.headers.get('content-type')?.startsWith('image/');
  if (isPicture) await cache.put(path, answer);
}

/** Runs once no window of an earlier version is open. That one may have been served again since this one came. */
async function forgetOtherVersions(): Promise<void> {
  for (const name of await otherVersions()) if (!(await opensOffline(name))) await caches.delete(name);
  await self.clients.claim();
}

let isPageFromHere = false;

/** From the server; from here if it doesn't answer soon. */
async function newestPage(event: FetchEvent): Promise<Response> {
  const answer = fetch(event.request);
  const response = await atMost(patience, answer, null).catch(() => null);
  // A redirect is no answer of the app's, but the browser knows what to do with it.
  if (response?.ok || response?.type === 'opaqueredirect') {
    isPageFromHere = false;
    const served = response.clone();
    event.waitUntil(keepThePage(response.clone()).then(() => forgetWhatNobodyHasOpen(event, served)));
    return response;
  }
  const kept = await fromTheLastVersion(page);
  isPageFromHere = kept !== undefined;
  return kept ?? response ?? answer;
}

/** These files have no version in their names, so they come from where the page did. Nobody waits a second time. */
async function besideThePage(request: Request, path: string): Promise<Response> {
  return (isPageFromHere && (await fromTheLastVersion(path))) || fetch(request);
}

/** The server may have changed the settings in it. */
async function keepThePage(response: Response): Promise<void> {
  if (!(await isOfThisVersion(response))) return;
  const cache = await caches.open(thisVersion);
  if (await cache.match(page)) await cache.put(page, response);
  // Another version was served meanwhile, the browser has lost what it kept, or the first install has kept only a part.
  else await keepWith(response).catch(() => {});
}

/** A window that is only ever reloaded lets no later worker take over, and each keeps a version. */
async function forgetWhatNobodyHasOpen({ resultingClientId }: FetchEvent, served: Response): Promise<void> {
  // Until then the list may still have the page that makes way.
  await self.clients.get(resultingClientId);
  const open = await self.clients.matchAll({ includeUncontrolled: true });
  const others = open.filter(
    ({ id, url }) => id !== resultingClientId && isOwnAddress(new URL(url).pathname),
  );
  if (others.length > 0 || self.registration.installing) return;
  const text = await served.text();
  for (const name of await versions()) {
    if (!(await opensOffline(name)) && !text.includes(name.slice(ofTheApp.length))) await caches.delete(name);
  }
}

async function fromTheLastVersion(path: string): Promise<Response | undefined> {
  for (const name of await versions()) {
    const cache = await caches.open(name);
    if (await cache.match(page)) return cache.match(path, { ignoreVary: true });
  }
  return undefined;
}

async function versions(): Promise<string[]> {
  return (await caches.keys()).filter((name) => name.startsWith(ofTheApp));
}

const opensOffline = async (name: string) => Boolean(await (await caches.open(name)).match(page));

const otherVersions = async () => (await versions()).filter((name) => name !== thisVersion);

async function kept(request: Request): Promise<Response> {
  const answer = (await caches.match(request, { ignoreVary: true })) ?? (await fetch(request));
  // Some servers answer with their page where a file is not there yet, and the browser may have kept that for good.
  const isPage = answer.headers.get('content-type')?.startsWith('text/html');
  return isPage ? fetch(request, { cache: 'reload' }) : answer;
}

async function isOfThisVersion(response: Response): Promise<boolean> {
  return (await response.clone().text()).includes(built.entry);
}

/** It is written down first: a window that is still loading finds it there. */
async function handOverThePress({ notification, action }: NotificationEvent): Promise<void> {
  const { payload, ongoing, quietButtons } = notification.data;
  if (action || !ongoing) notification.close();
  if (quietButtons.includes(action) && !(await livingWindow())) {
    return callNoticePressedInBackground({ payload, actionId: action }, await openWithoutTheApp());
  }
  const cache = await caches.open(pressCache);
  await cache.put('/press', Response.json({ payload, actionId: action, at: Date.now() }));

  const taker = await livingWindow();
  taker?.postMessage('corvane-notification-pressed');
  if (!taker) await self.clients.openWindow(page).catch(() => {});
  else if (!quietButtons.includes(action)) await taker.focus().catch(() => {});
}

/** Written down, since the browser ends this worker whenever it has nothing to do. */
async function noteTheLivingWindow({ data, source }: WordFromAPage): Promise<void> {
  if (data !== livingLock || !source) return;
  await (await caches.open(pressCache)).put('/living', new Response(source.id));
}

async function livingWindow(): Promise<WindowClient | undefined> {
  const noted = await (await caches.open(pressCache)).match('/living');
  return noted && self.clients.get(await noted.text());
}

/** Only the page that asks is asked, so the address is of no use in another tab. */
async function fromThePage({ clientId, request }: FetchEvent, videoPath: string): Promise<Response> {
  const asker = request.mode === 'navigate' ? undefined : await self.clients.get(clientId);
  const answer = await new Promise<VideoAnswer | null>((resolve) => {
    if (!asker) return resolve(null);
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }: MessageEvent<VideoAnswer>) => resolve(data);
    asker.postMessage({ videoPath, range: request.headers.get('range') }, [port2]);
    setTimeout(resolve, longestAnswer, null);
  });
  return new Response(answer?.body, answer ?? { status: 404 });
}
