/**
 * Says in English that the map did not load.
 */
export const map = {
  tilesUnavailable: 'The map could not be loaded. Check your connection and try again.',
} as const;
