/*
 * Sets up speech as switched on, with samples taken from the app's built-in ones, and ties its
 * routes to their refusals.
 */
import { builtInSamples } from '../../src/speech/engine/samples/PronunciationSample.ts';
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import type { SpeechRecords } from './records.ts';
import { speechRoutes } from './speechRoutes.ts';

const refusals = {
  speech_unavailable: 503,
  speech_not_offered: 404,
};

declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

function startingData(): SpeechRecords {
  // Drops `zh`, which neither the sample type nor the recordings' names include; the empty list
  // adds nothing to the result.
  const samples = builtInSamples.flatMap(({ language, text }) =>
    language === 'zh' ? [] : [{ language, sentence: text, available: true }],
  );
  return { speech: { isOn: true, samples } };
}

export const speech: Subject = { startingData, routes: [speechRoutes], refusals };
