import { audioRouteHooks } from '../../voice/AudioRouteController.ts';
import { noAudioRouteHooks } from '../../voice/noAudioRouteHooks.fixture.ts';
import { type SessionHooks, sessionHooks } from './SessionHooks.ts';

// A session takes the sound and gives it back, so its tests need these as well.
audioRouteHooks.fill(noAudioRouteHooks);

export const noSessionHooks: SessionHooks = {
  async recordAction() {},
  readAloud() {},
  isBlocked: () => false,
  nameOver: (_socketId, given) => given.valueOf().trim(),
  whoIsOver: (socketId) => socketId ?? '',
  holdSpeech() {},
  releaseSpeech() {},
  reportSosEvent: async () => 'skippedEndpointUnavailable',
  async sendPendingSosEvents() {},
  async rememberMyPlace() {},
};
// The phone's notice asks there.
sessionHooks.fill(noSessionHooks);
