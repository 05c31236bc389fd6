/*
 * Turns the engine's two answers about a language, whether it is installed and whether it is
 * known, into one state, and that state into a line for people. `readSpokenLanguage` makes the
 * state; `headline` words it, with a name that `spokenLanguageName` builds from the two tables
 * unless the caller passes another.
 */
import { primaryOf, withHyphens } from '../../host/speech/deviceTagFor.ts';

/** `needsDownload`: the engine knows it, but its voice is not on the phone. `unknown`: the engine did not answer. */
export const spokenLanguageStates = ['ready', 'needsDownload', 'notOffered', 'unknown'] as const;
export type SpokenLanguageState = (typeof spokenLanguageStates)[number];

/** Whether the device can speak one language. */
export interface SpokenLanguage {
  readonly tag: string;
  readonly state: SpokenLanguageState;
}

export function readSpokenLanguage(
  installed: boolean | null,
  known: boolean | null,
  tag: string,
): SpokenLanguage {
  // A yes here settles it, even if the engine says that it does not know the language.
  if (installed) return { tag, state: 'ready' };
  // Has to come before the next line, where a null for `known` would pass as a no.
  if (installed === null && known === null) return { tag, state: 'unknown' };
  // A missing answer counts as a no here: false for installed and null for known gives
  // `notOffered`.
  if (!known) return { tag, state: 'notOffered' };
  // The language is known by now. Only a clear false asks for a download; with no answer about the
  // installation it is taken as ready.
  return { tag, state: installed === null ? 'ready' : 'needsDownload' };
}

/** The line that the settings show for it. */
export function headline({ tag, state }: SpokenLanguage, name = spokenLanguageName(tag)): string {
  switch (state) {
    case 'ready':
      return `${name} is ready`;
    case 'needsDownload':
      return `${name} is not on this phone yet`;
    case 'notOffered':
      return `This phone cannot speak ${name}`;
    case 'unknown':
      return `This phone could not be asked about ${name}`;
  }
}

const languageNames = new Map(
  Object.entries({
    fa: 'Persian',
    en: 'English',
    ar: 'Arabic',
    tr: 'Turkish',
    ru: 'Russian',
    de: 'German',
    fr: 'French',
    es: 'Spanish',
    it: 'Italian',
    nl: 'Dutch',
    pt: 'Portuguese',
    hi: 'Hindi',
    ur: 'Urdu',
    zh: 'Chinese',
    ja: 'Japanese',
    ko: 'Korean',
    sv: 'Swedish',
    pl: 'Polish',
    uk: 'Ukrainian',
    az: 'Azerbaijani',
    ku: 'Kurdish',
    hy: 'Armenian',
    he: 'Hebrew',
    id: 'Indonesian',
    th: 'Thai',
    vi: 'Vietnamese',
  }),
);

const regionNames = new Map(
  Object.entries({
    IR: 'Iran',
    US: 'United States',
    GB: 'United Kingdom',
    IN: 'India',
    AU: 'Australia',
    CA: 'Canada',
    SA: 'Saudi Arabia',
    AE: 'United Arab Emirates',
    TR: 'Turkey',
    RU: 'Russia',
    DE: 'Germany',
    FR: 'France',
    ES: 'Spain',
    BR: 'Brazil',
    CN: 'China',
    JP: 'Japan',
    KR: 'Korea',
  }),
);

/** "Persian (Iran)". A language without a name here stays its tag. */
export function spokenLanguageName(tag: string): string {
  const language = languageNames.get(primaryOf(tag));
  if (!language) return tag;
  // The region is matched in capitals, so EN-gb gives "English (United Kingdom)". One that the
  // table lacks is left out: en-NZ is just "English".
  const region = regionNames.get(withHyphens(tag).split('-')[1]?.toUpperCase() ?? '');
  return region ? `${language} (${region})` : language;
}
