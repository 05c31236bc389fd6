/*
 * Ties the talk subject to the moments of the app: its start, the coming of an account and the
 * making of way. Refusals that the session reports are handed to the tuning of the visit that is
 * current by then.
 */
import { Subscription } from 'rxjs';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { getIt } from '../services.ts';
import { followOwnSos } from './sos/followOwnSos.ts';
import { sosHooks } from './sos/sosHooks.ts';
import { tuningOf } from './tuning/tuningOf.ts';

/** Goes on without the pages of the account: the end of a session ends an SOS too, and the person must hear of it. */
let ownSos = Subscription.EMPTY;

export const talk: SubjectStart = {
  atStart: {
    sosFromTheHeadset() {
      SosFromTheHeadset.instance.hooks = sosHooks();
    },
    ownSos() {
      // Run a second time, this leaves one follower and not two. `Subscription.EMPTY` makes the
      // first time harmless.
      ownSos.unsubscribe();
      ownSos = followOwnSos();
    },
    refusedChannel() {
      const repository = getIt.get(SocketRepository);
      // Looked up at each refusal, so the listeners set once at the start also serve an account
      // that comes later.
      const tuning = () => tuningOf(AccountVisit.current.value);
      repository.onSosKeptOut = () => tuning().isKeptOut();
      repository.onRejoinRefused = (refusal) => tuning().isRefused(refusal);
    },
  },

  accountCame: {
    ownSos: ({ scopeId }) => getIt.get(SocketRepository).sos.takeUp(scopeId),
    tuning: (visit) => tuningOf(visit).open(),
  },

  makingWay: { tuning: () => tuningOf(AccountVisit.current.value).makeWay() },
};
