import { merge } from 'rxjs';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { appCameBack } from '../host/appLifecycle.ts';
import { audioDevicesChanged } from '../host/channels/audioDevicesChanged.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController, audioRouteHooks } from './AudioRouteController.ts';
import { PttSessionServiceController } from './PttSessionServiceController.ts';

export const voice: SubjectStart = {
  atStart: {
    audioRoute: ({ store }) => AudioRouteController.instance.start(store, audioRouteHooks.all),
    audio: () => AudioRouteController.takeTheAudioFromWebRtc(),
    talkService: ({ running }) =>
      running.add(
        merge(appCameBack, audioDevicesChanged).subscribe(() =>
          PttSessionServiceController.instance.makeSureItRuns(),
        ),
      ),
  },

  // Ready before the first one, so that it is not late.
  accountSettled: {
    sounds: (_visit, { attempt }) => attempt('audio_warmup', 'sounds', () => AudioPlayerHelper.warmUp()),
  },
};
