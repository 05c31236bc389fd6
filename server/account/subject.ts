/*
 * Joins the account routes, their first records and their refusals into one Subject for the
 * server. The table of refusals serves twice: as a value it gives each code its HTTP status, and
 * through its type it adds the codes to those that Refusal knows.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { guestRoutes } from './guests.ts';
import { joinRoutes } from './joining.ts';
import { passwordRoutes } from './passwords.ts';
import type { AccountRecords } from './records.ts';
import { sessionRoutes } from './sessions.ts';
import { signInRoutes } from './signIn.ts';

/**
 * The status tells the app what kind of trouble it has: 401 for credentials, a session or a visit
 * that don't hold, 403 for somebody known who may not, 409 for a clash with what exists, 422 for
 * input to correct and 429 for too many tries.
 */
const refusals = {
  customer_auth_invalid_token: 401,
  session_expired: 401,
  password_change_required: 403,

  customer_auth_invalid_credentials: 401,
  customer_auth_wrong_branch: 403,
  branch_not_found: 404,
  branch_mismatch: 409,
  branch_not_named: 422,
  activation_code_invalid: 422,
  activation_password_too_short: 422,
  activation_email_required: 422,
  activation_email_mismatch: 422,
  activation_email_taken: 409,
  password_managed_by_system: 409,
  customer_auth_too_many_attempts: 429,
  rate_limited: 429,

  customer_admin_review_required: 403,
  customer_device_pending: 403,
  duplicate_device: 409,
  customer_account_banned: 403,
  customer_account_disabled: 403,
  customer_admin_rejected: 403,
  customer_device_rejected: 403,
  device_disabled: 403,
  customer_joining_closed: 403,
  customer_branch_full: 403,
  customer_device_limit_reached: 403,
  customer_device_kind_not_allowed: 403,

  guest_access_closed: 403,
  guest_code_required: 403,
  guest_code_wrong: 403,
  guest_code_locked: 429,
  guest_capacity_full: 409,
  guest_visit_ended: 401,

  password_too_short: 422,
  password_too_long: 422,
  password_too_common: 422,
  password_reused: 422,
  password_confirmation_mismatch: 422,
  current_password_required: 422,
  current_password_wrong: 422,
};

/**
 * This merges the table's codes into the Refusals interface of that module, so a new code is added
 * in the table above and nowhere else.
 */
declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const account: Subject = {
  // Being a function, it makes new arrays at each call, so two servers never share devices or
  // sessions. newTokens reads the two durations: 60 minutes for access and 30 days for renewal.
  startingData: (): AccountRecords => ({ devices: [], sessions: [], sessionMinutes: 60, renewableDays: 30 }),
  routes: [signInRoutes, guestRoutes, joinRoutes, sessionRoutes, passwordRoutes],
  refusals,
};
