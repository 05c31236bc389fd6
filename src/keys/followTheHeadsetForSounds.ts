import { combineLatest, type Subscription } from 'rxjs';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { AccessoryControlService } from './AccessoryControlService.ts';

/** The app's short sounds must know whether they go right into somebody's ears. */
export function followTheHeadsetForSounds(): Subscription {
  return combineLatest([
    AccessoryControlService.instance.connectedDevices,
    AudioRouteController.instance.preferConnectedAccessory,
  ]).subscribe(([devices, isPreferred]) => AudioPlayerHelper.setHeadsetOn(isPreferred && devices.length > 0));
}
