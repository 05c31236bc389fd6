/** The group chats that this person is in. Not there yet. */
export const GroupChats = {
  instance: { start(): void {} },
};
