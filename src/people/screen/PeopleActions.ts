import type { DirectoryMember } from '../DirectoryMember.ts';

/** What the people screen leads to. What the account may not do is left out. */
export interface PeopleActions {
  readonly onOpenProfile: (member: DirectoryMember) => void;
  /** Without it the button is there all the same, and says that private chats are closed. */
  readonly onMessage: ((member: DirectoryMember) => void) | undefined;
  readonly onGroupCall: ((userIds: number[]) => void) | undefined;
}
