import { BehaviorSubject } from 'rxjs';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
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
      notices: (await PlatformPermissions.status('notifications')) === 'granted',
      fullScreenCalls: await CallsOnALockedPhone.allowed(),
      batteryExempt: await BeingWokenAfterAQuietAfternoon.alreadyAllowed(),
      microphone: await MicrophoneReadiness.granted(),
    };
    if (JSON.stringify(now) !== JSON.stringify(current.value)) current.next(now);
    return now;
  },
};
