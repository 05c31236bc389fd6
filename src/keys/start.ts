import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { hasJustThawed } from '../host/thawed.ts';
import { getIt } from '../services.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { followTheHeadsetForSounds } from './followTheHeadsetForSounds.ts';
import { handlePttServiceAction } from './handlePttServiceAction.ts';
import { startTheKeys } from './startTheKeys.ts';

export const keys: SubjectStart = {
  atStart: {
    pttService({ running }) {
      // While the app is stopped, the phone's notice can still leave the channel. Nothing opens a microphone unseen.
      running.add(() => getIt.get(SocketBloc).stopRecord('service'));
      // And a press that a frozen page hears long afterwards may still end a talk or take back an SOS.
      return PttSessionServiceController.instance.initializeActionBridge((action) =>
        handlePttServiceAction(action, !running.closed && !hasJustThawed()),
      );
    },
  },

  later: {
    keys: startTheKeys,
    headset: ({ running }) => running.add(followTheHeadsetForSounds()),
  },
};
