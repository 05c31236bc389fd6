import { Subscription } from 'rxjs';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { followOwnSos } from './sos/followOwnSos.ts';
import { followTheCountdown } from './sos/ownSosActions.ts';
import { sosHooks } from './sos/sosHooks.ts';
import { takeUpOwnSos } from './sos/takeUpOwnSos.ts';

/** Goes on without the pages of the account: the end of a session ends an SOS too, and the person must hear of it. */
let ownSos = Subscription.EMPTY;

export const talk: SubjectStart = {
  atStart: {
    sosFromTheHeadset() {
      SosFromTheHeadset.instance.hooks = sosHooks();
    },
    ownSos() {
      ownSos.unsubscribe();
      ownSos = followOwnSos();
    },
  },

  accountCame: { ownSos: (visit, { store }) => takeUpOwnSos(visit, store) },

  later: { sosCountdown: followTheCountdown },

  cameBack: { sosCountdown: followTheCountdown },
};
