import { perVisit } from '../account/visit/perVisit.ts';
import type { PeerCard } from '../messages/PeerCard.ts';
import { ScreenCache } from '../storage/ScreenCache.ts';

/** Colleagues' cards as they were last seen, each under its user id. */
export const PeerProfileCache = {
  of: perVisit(() => new ScreenCache<PeerCard>(64, 600_000)),
};
