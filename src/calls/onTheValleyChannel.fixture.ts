/*
 * Fixed answers for tests: the phone stays on channel 11, "Valley", and going back to one
 * succeeds.
 */
import type { TalkChannelHooks } from './OneVoicePath.ts';

export const onTheValleyChannel: TalkChannelHooks = {
  isOnAChannel: () => true,
  channelId: () => '11',
  channelName: () => 'Valley',
  joinTheChannel() {},
  leaveTheChannel() {},
  comeBackTo: async () => true,
  goBackTo() {},
  nobodyAnswers() {},
  giveUpTheChannel() {},
};
