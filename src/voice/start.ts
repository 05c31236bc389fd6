import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController, audioRouteHooks } from './AudioRouteController.ts';

const soundsBeginAfter = 2_000;

export const voice: SubjectStart = {
  atStart: {
    audioRoute: ({ store }) => AudioRouteController.instance.start(store, audioRouteHooks.all),
    audio: () => AudioRouteController.takeTheAudioFromWebRtc(),
  },

  later: {
    sounds({ running, attempt }) {
      const warmUp = () => attempt('audio_warmup', 'sounds', () => AudioPlayerHelper.warmUp());
      const timer = setTimeout(warmUp, soundsBeginAfter);
      running.add(() => clearTimeout(timer));
    },
  },
};
