/*
 * Wires speech into the rest of the program. Registering sets up the speech service and lends
 * functions to the cues, the session and the audio route; the later steps follow the headsets and
 * the deleted messages. Holds go straight to the one OnTheAir, while the speaking itself goes
 * through the service.
 */
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { speakCuesWith } from '../channel/sayOutLoud.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { ChatCache } from '../chat/ChatCache.ts';
import { getIt } from '../services.ts';
import { AudioRouteController, audioRouteHooks } from '../voice/AudioRouteController.ts';
import { Headsets } from '../voice/Headsets.ts';
import { OnTheAir } from '../voice/OnTheAir.ts';
import { StoredItems } from './queue/StoredItems.ts';
import { TtsService } from './TtsService.ts';

const air = OnTheAir.instance;
/**
 * Looked up at each call and not once on loading, since the service is only registered when
 * register() runs.
 */
const tts = () => getIt.get(TtsService);

export const speech: SubjectStart = {
  register(store) {
    getIt.lazySingleton(
      TtsService,
      () =>
        new TtsService(store, {
          beforeASound: () => AudioRouteController.instance.beforeASoundOverMedia(),
          setVoicesVolume: (volume) => getIt.get(SocketRepository).setVoicesVolume(volume),
          headsetMissedUntil: () => Headsets.missedUntil(AudioRouteController.instance.headsets.value),
          knowsTakenBack: (id) => ChatCache.of(AccountVisit.current.value).knowsTakenBack(id),
        }),
    );
    speakCuesWith((words, cue) => tts().speakCue(words, cue));
    sessionHooks.fill({
      readAloud: (source, text, from) => void tts().speakNotification({ source, text }, { from }),
      holdSpeech: (name, kind) => air.hold(name, kind),
      releaseSpeech: (namesBeginWith) => air.releaseEverythingFrom(namesBeginWith),
    });
    audioRouteHooks.fill({
      holdSpeech: (name, kind) => air.hold(name, kind),
      hushSpeech: () => tts().hush(),
    });
  },

  atStart: {
    speech({ running }) {
      running.add(tts().becomeTheApp());
      running.add(AudioRouteController.instance.headsets.subscribe(() => tts().lookAgain()));
    },
  },

  accountCame: {
    wordsTakenBack: (visit) =>
      visit.add(ChatCache.of(visit).deletions.subscribe((id) => tts().messageWasDeleted(id))),
  },

  async forget({ scopeId, wasInForce }, store) {
    // Only the account in force concerns the running service. It is awaited, so that the removal
    // below also finds what it may have left in the store.
    if (wasInForce && getIt.has(TtsService)) await tts().forget(scopeId);
    // A new StoredItems will do, as it holds no state besides the store.
    await new StoredItems(store).removeAllOf(scopeId);
  },
};
