import type { Page } from 'playwright-core';
import { eventually } from './steps.ts';
import { storedBy } from './storedBy.ts';

/** To a device that is new to an account, whatever the server has listed by then is old. */
export const firstLookIsOver = (page: Page) =>
  eventually(async () => Object.keys(await storedBy(page))).toContain('plain/wake_cursor');

/** The titles of what the browser shows for the app. The page's context needs the permission `notifications`. */
export function shownInTheBrowser(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    const worker = await navigator.serviceWorker.ready;
    return (await worker.getNotifications()).map(({ title }) => title);
  });
}

/**
 * Before the page opens the app: the titles that it shows from now on. For waiting, since asking the browser for its
 * list while one is being shown can make it drop that one.
 */
export async function noteWhatIsShown(page: Page): Promise<string[]> {
  const titles: string[] = [];
  await page.exposeFunction('wasShown', (title: string) => void titles.push(title));
  await page.addInitScript(() => {
    if (!window.isSecureContext) return;
    const { prototype } = ServiceWorkerRegistration;
    const show = prototype.showNotification;
    prototype.showNotification = async function (title, options) {
      await show.call(this, title, options);
      void Reflect.get(window, 'wasShown')(title);
    };
  });
  return titles;
}

interface InTheWorker {
  registration: ServiceWorkerRegistration;
  NotificationEvent: new (type: string, init: object) => Event;
}

/** Presses the notification of this title, or its button of this id. No window comes to the front by that. */
export async function pressInTheBrowser(page: Page, title: string, action = ''): Promise<void> {
  const [worker] = page.context().serviceWorkers();
  if (!worker) throw new Error('No service worker runs.');
  await worker.evaluate(
    async (press) => {
      const { registration, NotificationEvent } = self as unknown as InTheWorker;
      const notification = (await registration.getNotifications()).find((one) => one.title === press.title);
      if (!notification) throw new Error(`Nothing to press: ${press.title}`);
      const event = new NotificationEvent('notificationclick', { notification, action: press.action });
      // Only the browser's own events may keep a worker alive.
      self.dispatchEvent(Object.assign(event, { waitUntil() {} }));
    },
    { title, action },
  );
}
