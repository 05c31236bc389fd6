import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { speakCuesWith } from '../channel/sayOutLoud.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
import { getIt } from '../services.ts';
import { audioRouteHooks } from '../voice/AudioRouteController.ts';
import { TtsService } from './TtsService.ts';

export const speech: SubjectStart = {
  register() {
    getIt.lazySingleton('TtsService', () => new TtsService());
    speakCuesWith((words, cue) => getIt.get('TtsService').speakCue(words, cue.isSos, cue.languageTag));
    sessionHooks.fill({
      readAloud: () => notBuiltYet('speech'),
      holdSpeech: () => notBuiltYet('speech'),
      releaseSpeech: () => notBuiltYet('speech'),
    });
    audioRouteHooks.fill({
      holdSpeech: () => notBuiltYet('speech'),
      hushSpeech: async () => notBuiltYet('speech'),
    });
  },

  atStart: { speech: () => getIt.get('TtsService').becomeTheApp() },
};
