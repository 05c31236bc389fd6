import { Subscription } from 'rxjs';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { OneVoicePath } from '../calls/OneVoicePath.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { leaveChannelThatWasTakenAway } from '../channel/list/leaveChannelThatWasTakenAway.ts';
import { isAboutTheChannel, whyTheyAreOffIt } from '../channel/list/whyTheyAreOffIt.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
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
    /** That is the service's own decision, which no SOS can change. It goes on in another channel, if there is one. */
    refusedChannel({ store }) {
      const session = getIt.get(SocketBloc);
      const repository = getIt.get(SocketRepository);
      repository.onSosKeptOut = () => OneVoicePath.instance.hooks?.goOnElsewhere({ isForNow: true });
      repository.onRejoinRefused = (refusal) => {
        const mayGoOn = OwnSos.isUnderWay(session.ownSos.value) && isAboutTheChannel(refusal);
        if (mayGoOn && OneVoicePath.instance.hooks?.goOnElsewhere()) return;
        const why = whyTheyAreOffIt(store, refusal);
        leaveChannelThatWasTakenAway(store, () => session.leave(), { to: 'aRefusal', why });
      };
    },
  },

  accountCame: { ownSos: ({ scopeId }) => getIt.get(SocketRepository).sos.takeUp(scopeId) },
};
