import { askABranch } from './askABranch.ts';

export interface BranchFacts {
  readonly activationCodes: boolean;
  readonly passwordsFromWorkplace: boolean;
}

const known = new Map<string, BranchFacts>();

/** What the sign-in page offers depends on the branch. Its answer holds as long as the app runs. */
export const BranchFacts = {
  /** Null when the branch could not be asked. */
  async ask(panelCode: string, serverAddress: string): Promise<BranchFacts | null> {
    const [code, address] = [panelCode.trim(), serverAddress.trim()];
    if (!address) return { activationCodes: false, passwordsFromWorkplace: false };
    const key = `${address}|${code}`;
    const answered = known.get(key);
    if (answered) return answered;

    const data = await askABranch(address, code, '/branch-facts', { branch: code });
    if (!data) return null;
    const facts = {
      activationCodes: data.activation_codes === true,
      passwordsFromWorkplace: data.passwords_from_workplace === true,
    };
    known.set(key, facts);
    return facts;
  },
};
