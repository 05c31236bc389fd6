import { perVisit } from '../account/visit/perVisit.ts';

/** The ids of colleagues who take no calls while they are on a channel, as far as the directory has told. */
export const noCallsOnAChannel = perVisit(() => new Set<number>());
