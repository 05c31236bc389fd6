/*
 * Ties the support routes to an empty list of sessions and to two refusals, for a session that is
 * not active and for malformed rows.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import type { SupportRecords } from './records.ts';
import { supportRoutes } from './supportSessions.ts';

const refusals = {
  debug_session_not_active: 409,
  debug_rows_malformed: 422,
};

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const support: Subject = {
  startingData: (): SupportRecords => ({ supportSessions: [] }),
  routes: [supportRoutes],
  refusals,
};
