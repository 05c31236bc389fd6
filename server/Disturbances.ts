import type { Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyReply } from 'fastify';
import { Refusal, type RefusalCode, type RefusalDetails } from './Refusal.ts';

/** What befalls a request in place of its usual answer. With `after` alone that answer is only late. */
export interface Disturbance extends RefusalDetails {
  /** Refused as the server itself would, under the code's own status if no other is given. */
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
  /**
   * The deed is done, but answered so often, where once would be right. Twice only by the voice service; 0 on any path is
   * an answer that gets lost.
   */
  answers?: 0 | 2;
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

  /** The next one for whatever goes by any of these names. */
  take(names: readonly string[]): Disturbance | undefined {
    const one = this.waiting.find(({ path }) => names.includes(path));
    if (one) one.left -= 1;
    this.waiting = this.waiting.filter(({ left }) => left > 0);
    return one?.disturbance;
  }
}

export async function heldBack({ after }: Disturbance): Promise<void> {
  await (typeof after === 'number' ? wait(after, undefined, { ref: false }) : after?.catch(() => {}));
}

/** Answers in the disturbance's way; the request goes on as usual where nothing was sent. */
export async function befall(
  reply: FastifyReply,
  disturbance: Disturbance,
): Promise<FastifyReply | undefined> {
  const { drop, code, status, body, headers = {} } = disturbance;
  await heldBack(disturbance);
  if (drop) {
    reply.hijack();
    breakOff(reply.raw.socket);
    return reply;
  }
  if (code === undefined && status === undefined && body === undefined) return undefined;
  const refusal = code === undefined ? undefined : new Refusal(code, disturbance);
  reply.code(status ?? (refusal ? refusal.status : 200)).headers({ ...refusal?.headers, ...headers });
  if (typeof body === 'string') return reply.type('text/html').send(body);
  return reply
    .type('application/json')
    .send(JSON.stringify(body ?? (refusal ? refusal.answer() : { ok: false })));
}

/**
 * A browser whose kept connection just closes sends the request again by itself. After a line that is no HTTP it
 * doesn't, and the app sees one broken connection for one request.
 */
export function breakOff(socket: Socket | null): void {
  socket?.end('\0\n\n');
}
