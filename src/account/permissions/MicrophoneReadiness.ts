import { BehaviorSubject } from 'rxjs';
import { keyguardChannel } from '../../host/channels/keyguardChannel.ts';
import type { PermissionStatus } from '../../host/channels/permissionsChannel.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { PlatformPermissions } from './PlatformPermissions.ts';

const askedKey = 'microphone_asked_after_sign_in';

/** Whether the person can be heard, and the one question about it after the first sign-in. */
export const MicrophoneReadiness = {
  /** The microphone was wanted while the phone was locked, when nobody can be asked for it. */
  missedWhileLocked: new BehaviorSubject(false),

  granted: async (): Promise<boolean> => (await PlatformPermissions.status('microphone')) === 'granted',

  ask: async (): Promise<boolean> => (await PlatformPermissions.request('microphone')) === 'granted',

  /**
   * Asks before it is opened, unless it is allowed. A locked phone puts the question once it is unlocked: joining waits
   * for that, and a press, which is over by then, doesn't ask.
   */
  async askToOpen({ waitsForTheUnlock }: { waitsForTheUnlock: boolean }): Promise<PermissionStatus> {
    const { missedWhileLocked } = MicrophoneReadiness;
    let status = await PlatformPermissions.status('microphone');
    if (status !== 'granted') {
      missedWhileLocked.next((await keyguardChannel.isLocked()) === true);
      if (missedWhileLocked.value && !waitsForTheUnlock) return status;
      status = await PlatformPermissions.request('microphone');
    }
    if (status === 'granted' || !(await keyguardChannel.isLocked())) missedWhileLocked.next(false);
    return status;
  },

  shouldAsk: async (store: SharedPrefsStorageService): Promise<boolean> =>
    BootstrapRouteGuard.hasRoutableSignedInAccount(store) &&
    !store.getBoolValue(askedKey) &&
    !(await MicrophoneReadiness.granted()),

  /** Called before the question, so that it is put once, whatever becomes of it. */
  markAsked: (store: SharedPrefsStorageService): Promise<void> => store.setBoolValue(askedKey, true),
};
