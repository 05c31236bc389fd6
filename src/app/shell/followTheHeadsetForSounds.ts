import { combineLatest, type Subscription } from 'rxjs';
import { AccessoryControlService } from '../../keys/AccessoryControlService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';

let following: Subscription | undefined;

/** The app's short sounds must know whether they go right into somebody's ears. */
export function followTheHeadsetForSounds(): void {
  // A second call replaces the first subscription, so there is never more than one.
  following?.unsubscribe();
  // Nothing is set until both sources have given a value. After that, a change in either counts: a
  // connected audio device that isn't preferred gives false.
  following = combineLatest([
    AccessoryControlService.instance.connectedDevices,
    AudioRouteController.instance.preferConnectedAccessory,
  ]).subscribe(([devices, isPreferred]) =>
    AudioPlayerHelper.setHeadsetOn(isPreferred && devices.some(({ isAudioCapable }) => isAudioCapable)),
  );
}
