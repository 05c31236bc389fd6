/** Without any. After that, whoever hears messages from the phone means to. */
const mayBeBackWithin = 60_000;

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

  /** What came until then was for one that isn't back. None takes the place of another: it may be a car's loudspeaker. */
  missedUntil(headsets: Headsets): number | null {
    const all = [...headsets.values()];
    const away = all.filter((wentAt) => wentAt !== null);
    if (away.length === 0) return null;
    return Math.max(...away) + (away.length < all.length ? 0 : mayBeBackWithin);
  },
};
