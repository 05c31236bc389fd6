/** How long ago that was, by this device's clock, which may have been set back since. Never for a moment to come. */
export const ago = (at: Date | number): number => Math.abs(Date.now() - Number(at));
