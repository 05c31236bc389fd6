import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { recoverPendingSosCountdown } from './sos/recoverPendingSosCountdown.ts';
import { sosHooks } from './sos/sosHooks.ts';

export const talk: SubjectStart = {
  atStart: {
    sosFromTheHeadset() {
      SosFromTheHeadset.instance.hooks = sosHooks();
    },
  },

  later: { sosCountdown: recoverPendingSosCountdown },

  cameBack: { sosCountdown: recoverPendingSosCountdown },
};
