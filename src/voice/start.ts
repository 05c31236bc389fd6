import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController, audioRouteHooks } from './AudioRouteController.ts';

export const voice: SubjectStart = {
  atStart: {
    audioRoute: ({ store }) => AudioRouteController.instance.start(store, audioRouteHooks.all),
    audio: () => AudioRouteController.takeTheAudioFromWebRtc(),
  },

  // Ready before the first one, so that it is not late.
  accountSettled: {
    sounds: (_visit, { attempt }) => attempt('audio_warmup', 'sounds', () => AudioPlayerHelper.warmUp()),
  },
};
