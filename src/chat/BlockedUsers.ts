/** Whose messages this person doesn't want. Not there yet: nobody is blocked. */
export const BlockedUsers = {
  instance: { async refresh(): Promise<void> {} },
};
