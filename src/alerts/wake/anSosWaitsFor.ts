/** For the server's own words, which name who calls. */
export const anSosWaitsFor = 2_000;
