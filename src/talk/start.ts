import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { followOwnSos } from './sos/followOwnSos.ts';
import { followTheCountdown } from './sos/ownSosActions.ts';
import { sosHooks } from './sos/sosHooks.ts';
import { takeUpOwnSos } from './sos/takeUpOwnSos.ts';

export const talk: SubjectStart = {
  atStart: {
    sosFromTheHeadset() {
      SosFromTheHeadset.instance.hooks = sosHooks();
    },
    ownSos: ({ running }) => running.add(followOwnSos()),
  },

  accountCame: { ownSos: (visit, { store }) => takeUpOwnSos(visit, store) },

  later: { sosCountdown: followTheCountdown },

  cameBack: { sosCountdown: followTheCountdown },
};
