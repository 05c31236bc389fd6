import { concatMap, defer, EMPTY, filter, fromEvent, share } from 'rxjs';
import { ago } from '../ago.ts';
import { atMost } from '../atMost.ts';
import { readInt, readObject } from '../readers.ts';
import {
  type LocalNotification,
  type NotificationPress,
  readNotificationPress,
} from './LocalNotification.ts';
import { type NotificationTray, readShownNotification } from './NotificationTray.ts';
import type { PressCache, PressNews, ShownData } from './workerWords.ts';

const pressCache: PressCache = 'corvane-pressed';
const pressNews: PressNews = 'corvane-notification-pressed';
/** At the very first visit the worker is still fetching the app's files. */
const workerComesWithin = 10_000;
/** An older press has opened no window, and must not act when somebody opens one next week. */
const pressIsKeptFor = 60_000;

const workers = (): ServiceWorkerContainer | undefined => globalThis.navigator?.serviceWorker;

/** A browser's notifications. Only those of a service worker have buttons, and it is the one that hears a press. */
export const browserTray: NotificationTray = {
  // A browser has no channels, so none is ever missing.
  makeChannel: async () => true,
  deleteChannel: async () => {},

  show: (notification) => inOrder(false, () => show(notification)),

  cancel: (id) => inOrder(undefined, () => close(id)),

  showing: () => inOrder([], async () => (await shown()).flatMap(({ data }) => readShownNotification(data))),

  presses: defer(() => {
    const container = workers();
    return container ? fromEvent<MessageEvent<unknown>>(container, 'message') : EMPTY;
  }).pipe(
    filter(({ data }) => data === pressNews),
    concatMap(takeKeptPress),
    filter((press) => press !== null),
    share(),
  ),

  takeKeptPress,
};

let lastCall: Promise<unknown> = Promise.resolve();

/** A withdrawal must not overtake the showing. */
function inOrder<T>(onFailure: T, call: () => Promise<T>): Promise<T> {
  const result = lastCall.then(call).catch(() => onFailure);
  lastCall = result;
  return result;
}

const timeouts = new Map<number, ReturnType<typeof setTimeout>>();

async function show(notification: LocalNotification): Promise<boolean> {
  if (globalThis.Notification?.permission !== 'granted') return false;
  const worker = await atMost(workerComesWithin, Promise.resolve(workers()?.ready), undefined);
  if (!worker) return false;

  const { id, title, timeoutMs } = notification;
  await worker.showNotification(title, optionsFor(notification));
  clearTimeout(timeouts.get(id));
  if (timeoutMs) timeouts.set(id, setTimeout(browserTray.cancel, timeoutMs, id));
  return true;
}

function optionsFor(notification: LocalNotification) {
  const { id, channel, body, payload = '', buttons = [], ongoing = false } = notification;
  const data: ShownData = {
    id,
    channelId: channel.id,
    payload,
    ongoing,
    quietButtons: buttons.filter(({ opensTheApp }) => !opensTheApp).map((button) => button.id),
  };
  return {
    tag: String(id),
    body: body ?? '',
    icon: '/icon.svg',
    data,
    actions: buttons.map((button) => ({ action: button.id, title: button.label })),
    requireInteraction: ongoing || notification.fullScreen === true,
    silent: notification.silent === true || channel.sound === null,
    renotify: !notification.alertsOnlyOnce,
  };
}

async function close(id: number): Promise<void> {
  clearTimeout(timeouts.get(id));
  timeouts.delete(id);
  for (const one of await shown()) if (one.tag === String(id)) one.close();
}

/** Chromium knows when each was shown, but lists them by their tags. */
async function shown(): Promise<Notification[]> {
  const all: (Notification & { readonly timestamp?: number })[] =
    (await (await workers()?.getRegistration())?.getNotifications()) ?? [];
  return all.toSorted((a, b) => (a.timestamp ?? 0) - (b.timestamp ?? 0));
}

async function takeKeptPress(): Promise<NotificationPress | null> {
  try {
    const cache = await caches.open(pressCache);
    const kept = readObject(await (await cache.match('/press'))?.json());
    // Of two calls at once, the one whose deletion counts has it.
    if (!kept || !(await cache.delete('/press'))) return null;
    return ago(readInt(kept.at) ?? 0) <= pressIsKeptFor ? readNotificationPress(kept) : null;
  } catch {
    return null;
  }
}
