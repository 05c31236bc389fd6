import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController, audioRouteHooks } from './AudioRouteController.ts';
import { PttSessionServiceController } from './PttSessionServiceController.ts';

export const voice: SubjectStart = {
  atStart: {
    audioRoute: ({ store }) => AudioRouteController.instance.start(store, audioRouteHooks.all),
  },

  accountCame: { whatIsOff: (_visit, { store }) => AudioRouteController.instance.takeUpWhatIsOff(store) },

  // Ready before the first one, so that it is not late.
  accountSettled: {
    sounds: (_visit, { attempt }) => attempt('audio_warmup', 'sounds', () => AudioPlayerHelper.warmUp()),
  },

  /** The phone's service outlasts a page. Where the next one lets nobody in, nothing else takes them off the channel. */
  forget({ wasInForce }, store) {
    if (!wasInForce) return;
    void PttSessionServiceController.instance.stopSession();
    // Where they wanted the channel's sound: a page that the phone has ended leaves it behind, too.
    return store.removeKey('audio_route_person_chose');
  },
};
