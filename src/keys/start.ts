import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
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
      return PttSessionServiceController.instance.initializeActionBridge((action) =>
        handlePttServiceAction(action, !running.closed),
      );
    },
  },

  later: {
    keys: startTheKeys,
    headset: ({ running }) => running.add(followTheHeadsetForSounds()),
  },
};
