import type { AppPermissions } from '../account/rights/AppPermissions.ts';

/** On this person's side only, or on the other's as well. */
export type HowToEmpty = 'mine' | 'both';

/** The ways in which an account may empty a private conversation. */
export type MayEmpty = Readonly<Record<HowToEmpty, boolean>>;

export const MayEmpty = {
  of: (rights: AppPermissions): MayEmpty => ({ mine: rights.chatClearOwn, both: rights.chatClearBoth }),

  /** The system's messages have no other side. */
  withNobodyThere: (may: MayEmpty): MayEmpty => ({ ...may, both: false }),
};
