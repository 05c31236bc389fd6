/*
 * Offers pronunciation samples and plays one, either as a recording fetched from the server or
 * through the phone's own speech. Both ways end in an outcome code that tells a stop from a
 * failure. They share one abort controller: a new sample aborts the one before and puts a fresh
 * controller in its place, so each run has to hold on to the signal it began with.
 */
import { askTheServer } from '../../../account/requests/askTheServer.ts';
import { preferredTagFor } from '../../../host/speech/deviceTagFor.ts';
import { bodyOfSuccess } from '../../../network/ServerAnswer.ts';
import type { SharedPrefsStorageService as Store } from '../../../storage/SharedPrefsStorageService.ts';
import type { TtsService } from '../../TtsService.ts';
import { fetchRecording } from '../server/fetchRecording.ts';
import {
  type RecordingPlayer,
  ServerSpeechThroughThePlayer,
} from '../server/ServerSpeechThroughThePlayer.ts';
import { builtInSamples, type PronunciationSample, samplesFromServer } from './PronunciationSample.ts';

export type PronunciationSampleOutcome =
  | 'played'
  | 'stopped'
  | 'couldNotDownload'
  | 'wouldNotPlay'
  | 'notOnThisServer'
  | 'serverMakesNone'
  | 'noVoiceOnThisPhone'
  | 'phoneSpeechOff';

const timeLimit = 25_000;
const samplesAddress = '/speech/samples';

/** Plays the samples of the read-aloud settings, one at a time. Nothing is kept, and nothing thrown. */
export class PronunciationSamples {
  private readonly store: Store;
  private readonly tts: TtsService;
  private readonly player: RecordingPlayer;
  private playing = new AbortController();

  constructor(store: Store, tts: TtsService, player: RecordingPlayer = new ServerSpeechThroughThePlayer()) {
    this.store = store;
    this.tts = tts;
    this.player = player;
  }

  /** Without a list from the server, all are offered. */
  async offered(): Promise<readonly PronunciationSample[]> {
    const answer = await askTheServer(samplesAddress, {
      method: 'GET',
      timeout: timeLimit,
      store: this.store,
    });
    const samples = bodyOfSuccess(answer)?.samples;
    // Anything but an array, a failed request included, leads to the built-in samples below.
    if (Array.isArray(samples)) return samplesFromServer(samples);
    console.debug(`corvane.speech samples list not read: ${'why' in answer ? answer.why : answer.status}`);
    return builtInSamples;
  }

  async play(sample: PronunciationSample): Promise<PronunciationSampleOutcome> {
    this.stop();
    // Taken after stop() has put in the new controller, and kept here, because a later stop()
    // replaces this.playing and its new signal would not be aborted.
    const { signal } = this.playing;
    try {
      const outcome = await (sample.voicedByTheServer
        ? this.playTheRecording(sample, signal)
        : this.sayOnThisPhone(sample, signal));
      // The player also resolves when it is stopped, so 'played' alone doesn't prove that the
      // sample was heard to its end.
      return signal.aborted ? 'stopped' : outcome;
    } catch (failure) {
      if (signal.aborted) return 'stopped';
      console.debug(`corvane.speech the sample would not play: ${failure}`);
      return 'wouldNotPlay';
    }
  }

  /** Also when the settings close. What the device's voice reads is in the speech queue, and goes on. */
  stop(): void {
    this.playing.abort();
    this.playing = new AbortController();
    this.player.stop();
  }

  private async playTheRecording(
    { language, offeredHere }: PronunciationSample,
    stopped: AbortSignal,
  ): Promise<PronunciationSampleOutcome> {
    if (!offeredHere) return 'notOnThisServer';
    // The fetch ends at a stop or after 25 seconds. The check below looks at the stop alone, so
    // that running out of time is not reported as 'stopped'.
    const signal = AbortSignal.any([stopped, AbortSignal.timeout(timeLimit)]);
    const request = { store: this.store, patience: timeLimit, signal };
    const recording = await fetchRecording(`${samplesAddress}/${language}`, request);
    if (stopped.aborted) return 'stopped';
    if ('refused' in recording) {
      if (recording.refused === 'speech_unavailable') return 'serverMakesNone';
      return recording.refused === 'speech_not_offered' ? 'notOnThisServer' : 'couldNotDownload';
    }
    await this.player.play(recording);
    return 'played';
  }

  private async sayOnThisPhone(
    { language, text }: PronunciationSample,
    stopped: AbortSignal,
  ): Promise<PronunciationSampleOutcome> {
    if (!this.tts.settings.enabled) return 'phoneSpeechOff';
    const { state } = await this.tts.output.inspectLanguage(preferredTagFor(language));
    // Every other state counts as no voice, also one where the engine could not tell.
    if (state !== 'ready') return 'noVoiceOnThisPhone';
    // The last moment at which a stop can keep the text out of the speech queue.
    if (stopped.aborted) return 'stopped';
    const outcome = await this.tts.speak(text, { language });
    if (outcome === 'finished') return 'played';
    // Any outcome besides these and 'finished' means that the speech was ended early.
    return outcome === 'gaveUp' || outcome === 'expired' ? 'wouldNotPlay' : 'stopped';
  }
}
