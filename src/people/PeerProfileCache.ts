import type { PeerCard } from '../messages/PeerCard.ts';
import { ScreenCache } from '../storage/ScreenCache.ts';

/** Colleagues' cards as they were last seen, each under its user id. */
export const PeerProfileCache = {
  instance: new ScreenCache<PeerCard>(64, 600_000),
};
