/*
 * Speaks through the host's speech engine. Setting up, stopping and choosing a language reject
 * when the host gives no answer, and `speak` also rejects on an end it doesn't know. The questions
 * about languages and voices pass on what was said without checking its shape. `voicesChanged`
 * never emits, so a caller has to ask for the voices again.
 */
import { NEVER } from 'rxjs';
import { type HostAnswer, hostLink, whatItSaid } from '../HostLink.ts';
import { readObject, readText } from '../readers.ts';
import type { TextToSpeech } from '../speech/TextToSpeech.ts';

const channel = 'corvane/speech';

/** Longer than the speech queue lets one text take. */
const longestUtterance = 6 * 60_000;
/** The host answers only once the phone's engine has started. */
const engineStart = 15_000;

/** The phone's speech engine: a web view has none of its own. */
export const speechChannel: TextToSpeech = {
  setUp: (settings) => needed(hostLink.call(channel, 'setUp', settings, engineStart)),

  async speak(text) {
    const answer = whatItSaid(await hostLink.call(channel, 'speak', { text }, longestUtterance));
    // Where no object can be read, `end` stays undefined and the call ends in the throw below, as
    // with an unknown word.
    const { end, message } = readObject(answer) ?? {};
    if (end === 'completed' || end === 'cancelled' || end === 'refused') return end;
    throw new Error(readText(message) ?? 'no answer');
  },

  stop: () => needed(hostLink.call(channel, 'stop')),
  setLanguage: (tag) => needed(hostLink.call(channel, 'setLanguage', { tag })),
  isLanguageAvailable: (tag) => hostLink.call(channel, 'isLanguageAvailable', { tag }).then(whatItSaid),
  isLanguageInstalled: (tag) => hostLink.call(channel, 'isLanguageInstalled', { tag }).then(whatItSaid),
  areLanguagesInstalled: (tags) => hostLink.call(channel, 'areLanguagesInstalled', { tags }).then(whatItSaid),
  getVoices: () => hostLink.call(channel, 'getVoices', undefined, engineStart).then(whatItSaid),
  getLanguages: () => hostLink.call(channel, 'getLanguages').then(whatItSaid),
  voicesChanged: NEVER,
};

/**
 * Looks only at whether an answer came, not at its value: a plain false would pass.
 */
async function needed(answer: Promise<HostAnswer>): Promise<void> {
  if ((await answer).kind !== 'answered') throw new Error('the speech engine did not answer');
}
