const raceLasts = 30_000;

/** By the account's scope id. */
const lastAt = new Map<string, number>();

export const GoodRenewals = {
  note(scopeId: string): void {
    lastAt.set(scopeId, Date.now());
  },

  /** A refusal right after a good renewal of the same account is about the token from before it. */
  refusalLooksLikeARace: (scopeId: string): boolean =>
    Date.now() - (lastAt.get(scopeId) ?? Number.NEGATIVE_INFINITY) < raceLasts,
};
