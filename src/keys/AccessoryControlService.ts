import { BehaviorSubject } from 'rxjs';
import { notBuiltYet } from '../notBuiltYet.ts';

export interface ConnectedAccessory {
  readonly name: string;
  /** It has a loudspeaker or earphones, and not only buttons. */
  readonly isAudioCapable: boolean;
}

/** Headsets, speaker microphones and buttons. Not there yet: none is ever connected. */
export const AccessoryControlService = {
  instance: {
    connectedDevices: new BehaviorSubject<readonly ConnectedAccessory[]>([]),
    async init(): Promise<void> {
      notBuiltYet('keys');
    },
  },
};
