import { Subscription } from 'rxjs';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { getIt } from '../services.ts';
import { followOwnSos } from './sos/followOwnSos.ts';
import { sosHooks } from './sos/sosHooks.ts';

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

  accountCame: { ownSos: ({ scopeId }) => getIt.get(SocketRepository).sos.takeUp(scopeId) },
};
