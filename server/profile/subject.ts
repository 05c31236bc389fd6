/*
 * Hands the server the profile routes and their two refusals with HTTP statuses, and adds those
 * codes to the `Refusals` type.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { profileRoutes } from './profile.ts';

const refusals = {
  profile_change_denied: 403,
  customer_avatar_gallery_full: 409,
};

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const profile: Subject = { routes: [profileRoutes], refusals };
