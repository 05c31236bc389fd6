/*
 * Gives the server the wake routes and its first wake records: nothing listed, no phone
 * subscribed, and both ways open.
 */
import type { Subject } from '../Subject.ts';
import type { WakeRecords } from './records.ts';
import { wakeRoutes } from './wakeRoutes.ts';

export const wake: Subject = {
  startingData: (): WakeRecords => ({
    wake: { events: [], subscriptions: [], goesBy: { liveLine: true, push: true } },
  }),
  routes: [wakeRoutes],
};
