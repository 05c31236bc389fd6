/*
 * Takes a snapshot of the channel and the sound settings as plain JSON, read anew at each call.
 * Only the question about the Bluetooth headset is waited for, and it comes last, so the other
 * values date from before its answer.
 */
import type { JsonObject } from '../../account/contract/contractReaders.ts';
import { PresenceHeartbeat } from '../../channel/PresenceHeartbeat.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';

/** What a supporter should know before the first press: the channel, and where the sound goes. */
export async function liveDebugHeader(): Promise<JsonObject> {
  const { channelId } = PresenceHeartbeat.instance;
  const audio = AudioRouteController.instance;
  return {
    channel: { joined: channelId !== '', channel_id: channelId || null },
    audio_settings: {
      headset_mic_for_bluetooth: audio.headsetMicForBluetooth,
      sound_to_connected_accessory: audio.preferConnectedAccessory.value,
      listens_over_media: audio.listensOverMedia,
      headset_mic_in_use: audio.headsetMicInUse,
      bluetooth_headset: await audio.connectedBluetoothHeadset(),
    },
  };
}
