/*
 * Plugs calls into the server by handing over their starting records, their routes and the status
 * that goes with each refusal code. The shared Refusals type is extended from the very table that
 * is exported, so a code added here becomes known to both at once.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { callRoutes } from './calls.ts';
import type { CallRecords } from './records.ts';

const refusals = {
  customer_call_placing_off: 403,
  customer_call_bad_callee: 422,
  customer_call_callee_unavailable: 409,
  customer_call_already_active: 409,
  customer_call_not_while_on_channel: 409,
  customer_call_scope_unknown: 422,
  customer_call_not_found: 404,
  customer_group_call_off: 403,
  customer_group_call_needs_two: 422,
  customer_group_call_no_reachable: 409,
};

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const calls: Subject = {
  startingData: (): CallRecords => ({
    calls: { all: [], ringSeconds: 45, silenceSeconds: 60, pageSize: 30, historyNamesRunning: false },
  }),
  routes: [callRoutes],
  refusals,
};
