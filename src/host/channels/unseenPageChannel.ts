import { hostLink, whatItSaid } from '../HostLink.ts';
import { type NotificationPress, readNotificationPress } from '../notifications/LocalNotification.ts';
import { readObject } from '../readers.ts';

const name = 'corvane/unseen_page';
/** A phone that was asleep is slow at first. */
const patience = 60_000;

export type UnseenTask =
  | { readonly kind: 'watch' }
  | { readonly kind: 'push'; readonly data: Record<string, unknown> }
  | ({ readonly kind: 'press' } & NotificationPress);

/** What the page without screens was opened for. */
export const unseenPageChannel = {
  /** Null where no host has opened it. */
  async task(): Promise<UnseenTask | null> {
    const task = readObject(whatItSaid(await hostLink.call(name, 'task', undefined, patience)));
    if (task?.kind === 'watch') return { kind: 'watch' };
    if (task?.kind === 'push') return { kind: 'push', data: readObject(task.data) ?? {} };
    const press = task?.kind === 'press' ? readNotificationPress(task) : null;
    return press && { kind: 'press', ...press };
  },

  /** The host may close the page. */
  async done(): Promise<void> {
    await hostLink.call(name, 'done');
  },
};
