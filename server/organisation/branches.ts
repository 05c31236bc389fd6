import type { FastifyRequest } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import type { Branch, Organisation } from './records.ts';

/** Without a panel code it is the branch that the bare address serves. */
export function branchOf({ branches }: Organisation, panelCode: string): Branch {
  const code = panelCode.trim().toUpperCase();
  const branch = code ? branches.find((one) => one.panelCode.toUpperCase() === code) : branches[0];
  if (!branch) throw new Refusal('branch_not_found');
  return branch;
}

/** The branch that a request names; a sign-in names it in its body too. */
export function panelCodeOn({ headers, body }: FastifyRequest): string {
  const named = readObject(body)?.customer_panel_code ?? headers['x-corvane-panel-code'];
  return readText(named)?.trim() ?? '';
}

/** Where somebody wants to come in. The maker may know the code as that of another server. */
export function branchToEnter({ organisation, maker }: PracticeServer, request: FastifyRequest): Branch {
  const code = panelCodeOn(request);
  const isOurs = organisation.branches.some(({ panelCode }) => panelCode === code.toUpperCase());
  if (!isOurs && maker.panelCodes[code.toUpperCase()]) throw new Refusal('branch_mismatch');
  return branchOf(organisation, code);
}
