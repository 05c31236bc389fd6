import type { Position } from '../../channel/session/SessionHooks.ts';

/** To about a metre, as it is read out to a rescue service. */
export const placeInWords = ({ latitude, longitude }: Position): string =>
  `${latitude.toFixed(5)}, ${longitude.toFixed(5)}`;
