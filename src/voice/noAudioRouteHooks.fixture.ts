/*
 * Hooks for tests that need some but expect nothing of them.
 */
import type { AudioRouteHooks } from './AudioRouteController.ts';

export const noAudioRouteHooks: AudioRouteHooks = {
  holdSpeech() {},
  async hushSpeech() {},
  routeDecided() {},
};
