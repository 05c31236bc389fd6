import type { JsonObject } from '../../network/contractReaders.ts';

/** With whatever status: what that means is for the service to say. */
export interface Answered {
  readonly kind: 'answered';
  readonly status: number;
  /** Empty when the server sent none. */
  readonly body: JsonObject;
  /** By their names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
}

/**
 * The server has decided nothing: it can't be asked just now.
 * - `untrusted`: it has yet to prove itself again, so nothing was sent to it.
 * - `sessionPending`: the session can't be read, or has run out and could not be renewed yet. The person stays signed in.
 * - `notTheServer`: a page answered in its place, whatever its status: of a proxy, a hotel's network, a maintenance.
 * - `passwordDue`: it takes nothing from them but a new password. They come back with that.
 */
export interface Offline {
  readonly kind: 'offline';
  readonly why: 'network' | 'timeout' | 'untrusted' | 'sessionPending' | 'notTheServer' | 'passwordDue';
}

/** The account that asked has gone: nothing is shown or stored. The request may have reached the server all the same. */
export interface Dropped {
  readonly kind: 'dropped';
  readonly why: 'accountChanged' | 'noSession' | 'cancelled';
}

export type ServerAnswer = Answered | Offline | Dropped;

/** The body of a success, or null. */
export function bodyOfSuccess(answer: ServerAnswer): JsonObject | null {
  return answer.kind === 'answered' && answer.status >= 200 && answer.status < 300 ? answer.body : null;
}

/** By its status alone: the server can't just now, and has decided nothing. */
export const isPassing = (status: number): boolean => [408, 425, 429].includes(status) || status >= 500;
