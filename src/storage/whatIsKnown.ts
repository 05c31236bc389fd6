/**
 * Whether a page goes on with what it knows when the disk has lost it, as when somebody clears the site's data. The
 * account says so where others rely on it; usually, whoever clears the data wants it gone.
 */
export const whatIsKnown = { isNeeded: async (): Promise<boolean> => false };
