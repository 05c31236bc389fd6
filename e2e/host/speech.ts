/*
 * Plays a speech engine that holds one open utterance at most. `speak` notes the text and either
 * completes at once or leaves its promise open, with `ends` as the one handle to it. `finish`,
 * `stop`, the next `speak` and the page's going settle it through `end`.
 */
import type { HostWire } from './HostWire.ts';

type End = 'completed' | 'cancelled';

/** The phone's speech engine. An utterance ends at once, unless a test has set `takesItsTime`. */
export function speech(wire: HostWire) {
  let ends: ((end: End) => void) | null = null;
  const end = (how: End) => {
    ends?.(how);
    ends = null;
  };
  const state = {
    installed: ['en-US', 'fa-IR'],
    /** The engine knows these, but their voices are not on the phone. */
    downloadable: ['de-DE'],
    language: 'en-US',
    takesItsTime: false,
    /** Every utterance that was begun. */
    said: [] as { text: string; language: string }[],
    get isSpeaking(): boolean {
      return ends !== null;
    },
    finish: () => end('completed'),
  };
  const known = () => [...state.installed, ...state.downloadable];
  // Matches whole parts from the front: `en` finds `en-US`, as `en-US-` starts with `en-`, but `e`
  // and `en-GB` don't.
  const among = (tags: string[], tag: unknown) => tags.find((one) => `${one}-`.startsWith(`${tag}-`));

  wire.answer('corvane/speech', {
    setUp() {},
    async speak({ text }) {
      if (state.installed.length === 0) return { end: 'refused' };
      // Settles the utterance before; its promise would stay open for good once `ends` is
      // overwritten.
      end('cancelled');
      state.said.push({ text: String(text), language: state.language });
      if (!state.takesItsTime) return { end: 'completed' };
      return new Promise((answer) => {
        ends = (how) => answer({ end: how });
      });
    },
    stop: () => end('cancelled'),
    setLanguage({ tag }) {
      const voice = among(state.installed, tag);
      if (!voice) throw new Error('no such voice');
      state.language = voice;
    },
    isLanguageAvailable: ({ tag }) => among(known(), tag) !== undefined,
    isLanguageInstalled: ({ tag }) => among(state.installed, tag) !== undefined,
    // `flat` lets a single tag pass as well as a list.
    areLanguagesInstalled: ({ tags }) =>
      Object.fromEntries([tags].flat().map((tag) => [tag, among(state.installed, tag) !== undefined])),
    getVoices: () =>
      known().map((locale) => ({
        locale,
        features: state.installed.includes(locale) ? [] : ['notInstalled'],
      })),
    getLanguages: known,
    installVoices: () => true,
    openSettings: () => true,
  });
  wire.whenThePageGoes(() => end('cancelled'));
  return state;
}
