import type { FastifyInstance } from 'fastify';
import { whoAsks, whoseSession } from '../account/sessions.ts';
import type { PracticeServer } from '../PracticeServer.ts';

/** What the app tells and needs no answer to. Tests read it in the server's list of requests. */
export function reportRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  /** Also from people who could not sign in. */
  api.post('/reports/client-actions', () => ({ ok: true, data: {} }));

  for (const path of ['/telemetry/location', '/presence/here']) {
    api.post(path, (request) => {
      whoAsks(organisation, request);
      return { ok: true, data: {} };
    });
  }

  /** The server sends no push messages, so there is nothing to end. */
  api.post('/wake/unsubscribe', (request) => {
    whoseSession(organisation, request);
    return { ok: true, data: {} };
  });
}
