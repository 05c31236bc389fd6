/*
 * Reads restrictions from JSON and holds the one in force. What the server sends and what the
 * device has kept take the same path: fromJson makes the record, and update drops it if it has
 * expired, compares it with the current one and publishes it only if it differs. The text from
 * encode is what restore expects after a restart. Expiry is judged at the moment of an update.
 */
import { BehaviorSubject } from 'rxjs';
import { readJson, readList, readObject } from '../../host/readers.ts';
import { optionalDateTime, parseInteger, textForm } from '../../network/contractReaders.ts';
import { ServerClock } from '../requests/ServerClock.ts';

/** What an operator keeps this account from doing, for a while or for good. */
export interface ActiveRestriction {
  readonly id: number;
  readonly level: string;
  readonly label: string;
  readonly reason: string;
  readonly permanent: boolean;
  readonly restricts: readonly string[];
  readonly startsAt: Date | null;
  readonly endsAt: Date | null;
  readonly summary: string;
}

const plainWords = new Map([
  ['sign_in', 'signing in'],
  ['private_chat', 'sending private messages'],
  ['channel_chat', 'writing in channels'],
  ['calls', 'placing calls'],
  ['talk', 'talking on a channel'],
]);

export const ActiveRestriction = {
  /** Null for what is no restriction: without a level nobody can say how serious it is. */
  fromJson(value: unknown): ActiveRestriction | null {
    const json = readObject(value);
    const level = textForm(json?.level);
    if (!json || !level) return null;
    // A missing label falls back to the level, but an empty one stays empty. An id that is no
    // integer becomes 0 and does not reject the restriction.
    return {
      id: parseInteger(textForm(json.id)) ?? 0,
      level,
      label: textForm(json.label ?? level),
      reason: textForm(json.reason),
      permanent: json.permanent === true,
      restricts: readList(json.restricts).map(textForm),
      startsAt: optionalDateTime(json, 'starts_at'),
      endsAt: optionalDateTime(json, 'ends_at'),
      summary: textForm(json.summary),
    };
  },

  // The names must stay those that fromJson reads, since kept text goes back through it. Dates are
  // written in UTC: 12:00 at +02:00 becomes 10:00:00.000Z.
  toJson(restriction: ActiveRestriction) {
    return {
      id: restriction.id,
      level: restriction.level,
      label: restriction.label,
      reason: restriction.reason,
      permanent: restriction.permanent,
      restricts: restriction.restricts,
      starts_at: restriction.startsAt?.toISOString() ?? null,
      ends_at: restriction.endsAt?.toISOString() ?? null,
      summary: restriction.summary,
    };
  },

  hasExpired({ permanent, endsAt }: ActiveRestriction, now = ServerClock.at()): boolean {
    // An end that is exactly now still counts as in force. Without an end, or when permanent, it
    // does not expire, whatever the clock says.
    return !permanent && endsAt !== null && endsAt.getTime() < now;
  },

  plainRestrictions: ({ restricts }: ActiveRestriction): string[] =>
    restricts.map((word) => plainWords.get(word) ?? word),
};

/** The restriction in force for the signed-in account. */
export class ActiveRestrictionStore {
  static readonly instance = new ActiveRestrictionStore();

  readonly current = new BehaviorSubject<ActiveRestriction | null>(null);

  /**
   * Compares with the server's own words, such as "talk", not with the wording of
   * plainRestrictions.
   */
  keepsFrom(deed: string): boolean {
    return this.current.value?.restricts.includes(deed) ?? false;
  }

  /** It tells only of real changes: the server repeats a restriction at every sync. */
  update(restriction: ActiveRestriction | null): void {
    const next = restriction && !ActiveRestriction.hasExpired(restriction) ? restriction : null;
    // Each reading makes new objects and dates, so only the written forms can be compared. Every
    // field counts, even the order of the restricted deeds.
    if (encoded(next) !== this.encode()) this.current.next(next);
  }

  /** The restriction as it is kept on the device. */
  encode(): string | null {
    return encoded(this.current.value);
  }

  restore(text: string | null): void {
    const stored = readJson(text);
    // Unreadable text leaves the current value alone, while readable JSON that is no restriction
    // clears it.
    if (stored !== null) this.update(ActiveRestriction.fromJson(stored));
  }
}

function encoded(restriction: ActiveRestriction | null): string | null {
  return restriction && JSON.stringify(ActiveRestriction.toJson(restriction));
}
