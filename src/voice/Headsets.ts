/** Whatever was connected to the phone: null as long as the sound can go there, and then until when what came was for it. */
export type Headsets = ReadonlyMap<string, number | null>;

export const Headsets = {
  oneHasGone: (before: Headsets, now: Headsets): boolean =>
    [...before].some(([id, until]) => until === null && now.get(id) !== null),

  /** By all that they had, or by a spare one. Of several, one that is still there, such as a watch, may be in nobody's ear. */
  canHearAgain(before: Headsets, now: Headsets): boolean {
    const oneHasCome = Headsets.oneHasGone(now, before);
    return oneHasCome || !Headsets.oneHasGone(before, now);
  },

  /** What came until then was for one that isn't back. None takes the place of another: it may be a car's loudspeaker. */
  missedUntil(headsets: Headsets): number | null {
    const away = [...headsets.values()].filter((until) => until !== null);
    return away.length > 0 ? Math.max(...away) : null;
  },
};
