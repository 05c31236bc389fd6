import { combineLatest } from 'rxjs';
import { AccessoryControlService } from '../../keys/AccessoryControlService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';

let isFollowing = false;

/** The app's short sounds must know whether they go right into somebody's ears. */
export function followTheHeadsetForSounds(): void {
  if (isFollowing) return;
  isFollowing = true;
  combineLatest([
    AccessoryControlService.instance.connectedDevices,
    AudioRouteController.instance.preferConnectedAccessory,
  ]).subscribe(([devices, isPreferred]) =>
    AudioPlayerHelper.setHeadsetOn(isPreferred && devices.some(({ isAudioCapable }) => isAudioCapable)),
  );
}
