/*
 * Serves the configuration and a few facts about branches, read from the organisation at each
 * request.
 */
import type { FastifyInstance } from 'fastify';
import { whoseSession } from '../account/sessions.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { branchOf } from './branches.ts';

/** What the customer API tells before anybody signs in: the configuration, and what is known of a branch. */
export function customerRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  // No session is needed, but a request that brings an authorization header goes through
  // whoseSession first, and an error thrown there replaces the configuration.
  api.get('/config', (request) => {
    if (request.headers.authorization) whoseSession(organisation, request);
    return { ok: true, data: organisation.config };
  });

  api.get('/branch', () => ({ ok: true, data: { panel_code: branchOf(organisation, '').panelCode } }));

  api.get<{ Querystring: { branch?: string } }>('/branch-facts', ({ query }) => {
    // Without a branch in the query this is the first branch; an unknown code is refused.
    const branch = branchOf(organisation, query.branch ?? '');
    return {
      ok: true,
      data: {
        activation_codes: branch.activationCodes,
        passwords_from_workplace: branch.passwordsFrom !== null,
      },
    };
  });
}
