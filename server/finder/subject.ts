/*
 * Joins the routes for targets and observations into one subject and registers the refusal
 * `customer_finder_off` with status 403.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { observationRoutes } from './observations.ts';
import { targetRoutes } from './targets.ts';

const refusals = { customer_finder_off: 403 };

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const finder: Subject = { routes: [targetRoutes, observationRoutes], refusals };
