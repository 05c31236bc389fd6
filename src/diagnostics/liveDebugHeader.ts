/*
 * Gathers a snapshot of the joined channel and the audio route as plain JSON. It waits once, for
 * the connected Bluetooth headset, and reads the audio settings after that.
 */
import { PresenceHeartbeat } from '../channel/live/PresenceHeartbeat.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { HeadsetMicCheckResult } from '../voice/HeadsetMicCheckResult.ts';
import { MediaLinkDecision } from '../voice/MediaLinkDecision.ts';

/** What a supporter should know before the first press: the channel, and where the sound goes. */
export async function liveDebugHeader(): Promise<JsonObject> {
  // An empty channelId means not joined, and is sent as null.
  const { channelId } = PresenceHeartbeat.instance;
  const audio = AudioRouteController.instance;
  const headset = await audio.connectedBluetoothHeadset();
  // Without a headset there is no check to look up, and headset_mic_check carries the same empty
  // value as bluetooth_headset.
  const check = headset && audio.headsetMicCheckFor(headset);
  return {
    channel: { joined: channelId !== '', channel_id: channelId || null },
    audio_settings: {
      headset_mic_for_bluetooth: audio.headsetMicForBluetooth,
      sound_to_connected_accessory: audio.preferConnectedAccessory.value,
      listens_over_media: audio.listensOverMedia,
      headset_mic_in_use: audio.headsetMicInUse,
      bluetooth_headset: headset,
      headset_mic_check: check && HeadsetMicCheckResult.toJson(check),
      last_decision: audio.lastDecision && MediaLinkDecision.toJson(audio.lastDecision),
    },
  };
}
