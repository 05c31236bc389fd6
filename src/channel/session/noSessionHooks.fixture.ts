import type { SessionHooks } from './SessionHooks.ts';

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
