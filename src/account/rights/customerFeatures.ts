import type { CustomerChannelPermissionModel } from '../contract/CustomerChannelListResponseModel.ts';

interface FeatureFacts {
  /** Its name in the organisation's configuration. */
  readonly wireKey: string;
  /** What a channel must allow for it. */
  readonly needs: readonly (keyof CustomerChannelPermissionModel)[];
}

/** What an organisation can switch on and off for everybody at once. */
export const customerFeatures = {
  webrtcPtt: { wireKey: 'webrtc_ptt', needs: ['canListen', 'canSpeak'] },
  channelChat: { wireKey: 'channel_chat', needs: ['canListen'] },
  privateChat: { wireKey: 'private_chat', needs: ['canWhisper'] },
  whisper: { wireKey: 'whisper', needs: ['canWhisper'] },
  sos: { wireKey: 'sos', needs: ['canSendSos'] },
  map: { wireKey: 'map', needs: ['canViewMap'] },
  locationSharing: { wireKey: 'location_sharing', needs: ['canViewMap'] },
  backgroundAudio: { wireKey: 'background_audio', needs: ['canListen'] },
  preparedMessages: { wireKey: 'prepared_messages', needs: ['canListen'] },
  pttHotkeys: { wireKey: 'ptt_hotkeys', needs: ['canSpeak'] },
  sosHotkeys: { wireKey: 'sos_hotkeys', needs: ['canSendSos'] },
  textToSpeech: { wireKey: 'text_to_speech', needs: [] },
} as const satisfies Record<string, FeatureFacts>;

export type CustomerFeature = keyof typeof customerFeatures;
