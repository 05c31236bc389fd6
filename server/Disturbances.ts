import type { RefusalCode, RefusalDetails } from './Refusal.ts';

/** What befalls a request instead of its usual answer. With `after` alone it is only late. */
export interface Disturbance extends RefusalDetails {
  /** Refused as the server itself refuses, under the code's own status. */
  code?: RefusalCode;
  status?: number;
  /** Sent in place of an answer: a text as it stands, anything else as JSON. */
  body?: unknown;
  headers?: Record<string, string>;
  /** The connection breaks without an answer. */
  drop?: true;
  /** Held back for so many milliseconds, or until this promise is settled. */
  after?: number | Promise<unknown>;
  /** How many requests it befalls: one, if nothing is said. */
  times?: number;
}

interface Waiting {
  path: string;
  disturbance: Disturbance;
  left: number;
}

/** Disturbances in the order in which they were asked for; each request uses up one. */
export class Disturbances {
  private waiting: Waiting[] = [];

  add(path: string, disturbance: Disturbance): () => void {
    const one = { path, disturbance, left: disturbance.times ?? 1 };
    this.waiting.push(one);
    return () => {
      this.waiting = this.waiting.filter((other) => other !== one);
    };
  }

  /** The next one for a request that goes by any of these names. */
  take(names: readonly string[]): Disturbance | undefined {
    const one = this.waiting.find(({ path, left }) => left > 0 && names.includes(path));
    if (one) one.left -= 1;
    return one?.disturbance;
  }
}
