import type { AudioRoute } from '../host/channels/audioModeChannel.ts';

/** Whether the voices of a channel come like music, while the phone itself listens; and why. */
export interface MediaLinkDecision {
  readonly overMedia: boolean;
  readonly reason: string;
  readonly headset: string | null;
}

interface Situation {
  readonly isChannel: boolean;
  readonly preferConnectedAccessory: boolean;
  /** The Bluetooth headset that is connected. */
  readonly headset: string | null;
  readonly headsetMicForBluetooth: boolean;
  readonly isHeadsetMicChecked: boolean;
  /** What the person chose, as long as it counts. */
  readonly chosen: AudioRoute | null;
}

/** A headset's own microphone costs the use of its button on many phones, so it is only taken where it was tried. */
export function decideMediaLink(now: Situation): MediaLinkDecision {
  const { headset, chosen } = now;
  const decision = (overMedia: boolean, reason: string) => ({ overMedia, reason, headset });
  if (!now.isChannel) return { ...decision(false, 'not_a_channel'), headset: null };
  if (!now.preferConnectedAccessory) return { ...decision(false, 'accessory_setting_off'), headset: null };
  if (headset === null) return decision(false, 'no_bluetooth_listed');
  if (now.headsetMicForBluetooth && now.isHeadsetMicChecked) return decision(false, 'headset_mic_checked');
  if (chosen && chosen !== 'bluetooth') return decision(false, `person_chose_${chosen}`);
  return decision(true, now.headsetMicForBluetooth ? 'headset_mic_not_checked' : 'over_media');
}

export const MediaLinkDecision = {
  toJson: ({ overMedia, reason, headset }: MediaLinkDecision) => ({
    over_media: overMedia,
    reason,
    ...(headset !== null && { headset }),
  }),
};
