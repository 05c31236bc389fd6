/** In milliseconds. After that a call is missed, for both sides. */
export const ringsAtMost = 60_000;
