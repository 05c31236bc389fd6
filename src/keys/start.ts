import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { followTheHeadsetForSounds } from './followTheHeadsetForSounds.ts';
import { handlePttServiceAction } from './handlePttServiceAction.ts';
import { startTheKeys } from './startTheKeys.ts';

export const keys: SubjectStart = {
  atStart: {
    pttService: () => PttSessionServiceController.instance.initializeActionBridge(handlePttServiceAction),
  },

  later: {
    keys: startTheKeys,
    headset: ({ running }) => running.add(followTheHeadsetForSounds()),
  },
};
