import type { FastifyInstance } from 'fastify';
import { whoAsks } from '../account/sessions.ts';
import type { PracticeServer } from '../PracticeServer.ts';

export function callRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  /** Nobody can call yet. The app also asks this to learn whether its session still holds. */
  api.post('/calls/incoming', (request) => {
    whoAsks(organisation, request);
    return { ok: true, data: { call: null } };
  });
}
