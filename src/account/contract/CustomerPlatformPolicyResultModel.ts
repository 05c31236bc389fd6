import { readObject } from '../../host/readers.ts';
import { jsonObject, optionalString, requiredString, requiredWord } from '../../network/contractReaders.ts';

/** What the server's rules about kinds of client say about this one. */
export interface CustomerPlatformPolicyResultModel {
  readonly policyRevision: string;
  readonly policyHash: string;
  readonly decision: 'allow' | 'deny';
  readonly denyCode: string | null;
  readonly redactedDenialSummary: string | null;
  readonly operatorHint: string | null;
}

export const CustomerPlatformPolicyResultModel = {
  fromJson(json: unknown): CustomerPlatformPolicyResultModel {
    const policy = jsonObject(json);
    return {
      policyRevision: requiredString(policy, 'policy_revision'),
      policyHash: requiredString(policy, 'policy_hash'),
      decision: requiredWord(policy, 'decision', ['allow', 'deny']),
      denyCode: optionalString(policy, 'deny_code'),
      redactedDenialSummary: optionalString(policy, 'redacted_denial_summary'),
      operatorHint: optionalString(policy, 'operator_hint'),
    };
  },

  /** An answer need not carry the policy, but one that carries half of it can't be relied on. */
  check(json: unknown): void {
    const policy = readObject(json);
    if (policy) CustomerPlatformPolicyResultModel.fromJson(policy);
  },
};
