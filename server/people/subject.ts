/*
 * Offers the directory as a subject, together with the refusal it throws and that refusal's
 * status.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { directoryRoutes } from './directory.ts';

const refusals = { customer_members_menu_off: 403 };

/**
 * Adds the code to the shared `Refusals` type by declaration merging, with the keys taken from
 * `refusals`.
 */
declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const people: Subject = { routes: [directoryRoutes], refusals };
