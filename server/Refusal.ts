const common = {
  request_malformed: 400,
  not_found: 404,
  server_error: 500,
  service_unavailable: 503,
};

/** Every code that the app reacts to. A subject adds its own in its `subject.ts`. */
export interface Refusals extends Statuses<typeof common> {}

export type Statuses<Table> = Record<keyof Table, number>;
export type RefusalCode = keyof Refusals;

const statuses: Partial<Refusals> = { ...common };

export interface RefusalDetails {
  /** The server's own sentence for the user; the app shows it for some codes only. */
  message?: string;
  /** Why, as a word: a session that ended says `password_changed`, for one. */
  reason?: string;
  /** The workplace's own system that looks after what was to be changed. */
  system?: string;
  /** Whether it is somebody's team or their own rank that stands higher. */
  because?: 'team' | 'person';
  /** In how many seconds it is worth trying again. */
  retryAfter?: number;
  /** How large an upload may be, and how large it was. */
  limitMb?: number;
  sentMb?: number;
}

/** Thrown by an endpoint that won't do what it was asked. */
export class Refusal extends Error {
  readonly code: RefusalCode;
  readonly status: number;
  private readonly details: RefusalDetails;

  /** The statuses that a subject's codes travel under. */
  static learn(more: Partial<Refusals> = {}): void {
    Object.assign(statuses, more);
  }

  constructor(code: RefusalCode, details: RefusalDetails = {}) {
    super(code);
    this.code = code;
    this.status = statuses[code] ?? 500;
    this.details = details;
  }

  get headers(): Record<string, string> {
    const { retryAfter } = this.details;
    return retryAfter === undefined ? {} : { 'retry-after': String(retryAfter) };
  }

  /** The reason stands in two places: readers of an ended session look beside the code, all others below it. */
  answer() {
    const { message, reason, system, because, limitMb, sentMb } = this.details;
    const figures = { limit_mb: limitMb, sent_mb: sentMb };
    return {
      ok: false,
      error: { code: this.code, message, reason, because, ...figures, details: { reason, system } },
    };
  }
}
