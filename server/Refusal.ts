/** Every code that the app reacts to, with the status it travels under. */
const statuses = {
  request_malformed: 400,
  not_found: 404,
  server_error: 500,
  service_unavailable: 503,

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

  profile_change_denied: 403,
  customer_avatar_gallery_full: 409,

  missing_rtc_admission: 401,
  expired_rtc_admission: 401,
  invalid_rtc_admission: 403,
  rtc_admission_denied: 403,
  channel_denied: 403,
  zone_policy_denied: 403,
  policy_revision_stale: 409,
} as const;

export type RefusalCode = keyof typeof statuses;

export interface RefusalDetails {
  /** The server's own sentence for the user; the app shows it for some codes only. */
  message?: string;
  /** Why, as a word: a session that ended says `password_changed`, for one. */
  reason?: string;
  /** The workplace's own system that looks after what was to be changed. */
  system?: string;
  /** In how many seconds it is worth trying again. */
  retryAfter?: number;
}

/** Thrown by an endpoint that won't do what it was asked. */
export class Refusal extends Error {
  readonly code: RefusalCode;
  readonly status: number;
  private readonly details: RefusalDetails;

  constructor(code: RefusalCode, details: RefusalDetails = {}) {
    super(code);
    this.code = code;
    this.status = statuses[code];
    this.details = details;
  }

  get headers(): Record<string, string> {
    const { retryAfter } = this.details;
    return retryAfter === undefined ? {} : { 'retry-after': String(retryAfter) };
  }

  /** The reason stands in two places: readers of an ended session look beside the code, all others below it. */
  answer() {
    const { message, reason, system } = this.details;
    return { ok: false, error: { code: this.code, message, reason, details: { reason, system } } };
  }
}
