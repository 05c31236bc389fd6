import type { FastifyInstance } from 'fastify';
import type { PracticeServer } from './PracticeServer.ts';
import { Refusal } from './Refusal.ts';
import type { Branch, Organisation } from './records.ts';

/** What the customer API tells before anybody signs in: the configuration, and what is known of a branch. */
export function customerRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  api.get('/config', () => ({ ok: true, data: organisation.config }));

  api.get('/branch', () => ({ ok: true, data: { panel_code: branchOf(organisation, '').panelCode } }));

  api.get<{ Querystring: { branch?: string } }>('/branch-facts', ({ query }) => {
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

/** Without a panel code it is the branch that the bare address serves. */
export function branchOf({ branches }: Organisation, panelCode: string): Branch {
  const code = panelCode.trim().toUpperCase();
  const branch = code ? branches.find((one) => one.panelCode.toUpperCase() === code) : branches[0];
  if (!branch) throw new Refusal('branch_not_found');
  return branch;
}
