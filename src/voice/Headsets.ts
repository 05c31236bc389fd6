/** Whatever was connected to the phone: null as long as the sound can go there, and then when it went. */
export type Headsets = ReadonlyMap<string, number | null>;

export const Headsets = {
  oneHasGone: (before: Headsets, now: Headsets): boolean =>
    [...before].some(([id, wentAt]) => wentAt === null && now.get(id) !== null),

  /** By all that they had, or by a spare one. Of several, one that is still there, such as a watch, may be in nobody's ear. */
  canHearAgain(before: Headsets, now: Headsets): boolean {
    const oneHasCome = Headsets.oneHasGone(now, before);
    return oneHasCome || !Headsets.oneHasGone(before, now);
  },

  /** When the last of those went that are not back. None takes the place of another: it may be a car's loudspeaker. */
  awaySince(headsets: Headsets): number | null {
    const away = [...headsets.values()].filter((wentAt) => wentAt !== null);
    return away.length > 0 ? Math.max(...away) : null;
  },
};
