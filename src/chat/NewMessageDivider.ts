/** Which message the line of new messages sits above. The ids are those of the list, in its order. */
export const NewMessageDivider = {
  /** It stays where it is for as long as that message is listed. */
  settle(current: number | null, mark: number, ids: readonly number[], ownIds: ReadonlySet<number>) {
    return current !== null && ids.includes(current)
      ? current
      : NewMessageDivider.firstUnread(mark, ids, ownIds);
  },

  /** None in a conversation that was never opened: there all is new. */
  firstUnread(mark: number, ids: readonly number[], ownIds: ReadonlySet<number>): number | null {
    return mark < 1 ? null : (ids.find((id) => id > mark && !ownIds.has(id)) ?? null);
  },
};
