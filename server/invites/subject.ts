/*
 * Registers invitations as a subject of the practice server, with their routes, starting data and
 * refusals.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { inviteRoutes } from './inviteRoutes.ts';
import type { InviteRecords } from './records.ts';

/**
 * The codes that invite throws, each with its HTTP status.
 */
const refusals = {
  customer_invite_not_allowed_there: 403,
  customer_channel_not_yours: 403,
  customer_channel_join_off: 403,
};

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const invites: Subject = {
  // Each call makes a new list, so no two organisations share one.
  startingData: (): InviteRecords => ({ invitations: [], invitationSeconds: 60 }),
  routes: [inviteRoutes],
  refusals,
};
