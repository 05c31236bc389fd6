import { NEVER } from 'rxjs';
import { hostLink } from '../HostLink.ts';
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
    const answer = await hostLink.call(channel, 'speak', { text }, longestUtterance);
    const { end, message } = readObject(answer) ?? {};
    if (end === 'completed' || end === 'cancelled' || end === 'refused') return end;
    throw new Error(readText(message) ?? 'no answer');
  },

  stop: () => needed(hostLink.call(channel, 'stop')),
  setLanguage: (tag) => needed(hostLink.call(channel, 'setLanguage', { tag })),
  isLanguageAvailable: (tag) => hostLink.call(channel, 'isLanguageAvailable', { tag }),
  isLanguageInstalled: (tag) => hostLink.call(channel, 'isLanguageInstalled', { tag }),
  areLanguagesInstalled: (tags) => hostLink.call(channel, 'areLanguagesInstalled', { tags }),
  getVoices: () => hostLink.call(channel, 'getVoices', undefined, engineStart),
  getLanguages: () => hostLink.call(channel, 'getLanguages'),
  voicesChanged: NEVER,
};

async function needed(answer: Promise<unknown>): Promise<void> {
  if ((await answer) === undefined) throw new Error('the speech engine did not answer');
}
