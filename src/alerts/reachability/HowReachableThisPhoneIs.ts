import { BehaviorSubject } from 'rxjs';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { permissionsChannel } from '../../host/channels/permissionsChannel.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { BeingWokenAfterAQuietAfternoon } from './BeingWokenAfterAQuietAfternoon.ts';
import { CallsOnALockedPhone } from './CallsOnALockedPhone.ts';

/** What the phone allows of all that it takes to reach its owner. */
export interface HowReachableThisPhoneIs {
  readonly notices: boolean;
  readonly fullScreenCalls: boolean;
  readonly batteryExempt: boolean;
  readonly microphone: boolean;
}

const current = new BehaviorSubject<HowReachableThisPhoneIs | null>(null);

export const HowReachableThisPhoneIs = {
  /** As it was read last. It changes only when a value does. */
  current,

  async read(): Promise<HowReachableThisPhoneIs> {
    const now = {
      notices: await mayNotify(),
      fullScreenCalls: await CallsOnALockedPhone.allowed(),
      batteryExempt: await BeingWokenAfterAQuietAfternoon.alreadyAllowed(),
      microphone: await MicrophoneReadiness.granted(),
    };
    if (JSON.stringify(now) !== JSON.stringify(current.value)) current.next(now);
    return now;
  },
};

/** A phone that answers late has refused nothing. */
async function mayNotify(): Promise<boolean> {
  const asked = inAndroidHost ? permissionsChannel : PlatformPermissions;
  return ((await asked.status('notifications')) ?? 'granted') === 'granted';
}
