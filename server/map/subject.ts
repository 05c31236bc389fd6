/*
 * Registers the map as a subject: its route, its one refusal, and starting positions that depend
 * on the workplace.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { mapRoutes } from './mapRoutes.ts';
import { startingWhereabouts } from './startingWhereabouts.ts';

const refusals = { customer_map_menu_off: 403 };

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const map: Subject = {
  startingData: (_, workplace) => startingWhereabouts(workplace),
  routes: [mapRoutes],
  refusals,
};
