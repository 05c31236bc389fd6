import { audioRouteHooks } from '../../voice/AudioRouteController.ts';
import { noAudioRouteHooks } from '../../voice/noAudioRouteHooks.fixture.ts';
import type { SessionHooks } from './SessionHooks.ts';

// A session takes the sound and gives it back, so its tests need these as well.
audioRouteHooks.fill(noAudioRouteHooks);

export const noSessionHooks: SessionHooks = {
  async recordAction() {},
  readAloud() {},
  isBlocked: () => false,
  holdSpeech() {},
  releaseSpeech() {},
  reportSosEvent: async () => 'skippedEndpointUnavailable',
  async sendPendingSosEvents() {},
  async rememberMyPlace() {},
};
