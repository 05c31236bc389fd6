import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { followOwnSos } from './sos/followOwnSos.ts';
import { recoverPendingSosCountdown } from './sos/recoverPendingSosCountdown.ts';
import { sosHooks } from './sos/sosHooks.ts';

export const talk: SubjectStart = {
  atStart: {
    sosFromTheHeadset() {
      SosFromTheHeadset.instance.hooks = sosHooks();
    },
    ownSos: ({ running }) => running.add(followOwnSos()),
  },

  later: { sosCountdown: recoverPendingSosCountdown },

  cameBack: { sosCountdown: recoverPendingSosCountdown },
};
