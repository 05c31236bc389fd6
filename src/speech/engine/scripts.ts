interface ScriptFacts {
  readonly letters: RegExp;
  /** Its codes in a language tag. */
  readonly subtags: readonly string[];
  /** Those that are written in it. The first reads it when a message names none of them. */
  readonly languages: readonly string[];
}

const facts = (letters: RegExp, subtags: string, languages: string): ScriptFacts => ({
  letters,
  subtags: subtags.split(' '),
  languages: languages.split(/\s+/),
});

/** The writing systems that reading aloud tells apart. */
const scripts = {
  arabic: facts(/\p{sc=Arabic}/u, 'arab', 'fa prs ar ur ps ckb sd ug'),
  cjk: facts(/[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u, 'hans hant hani jpan', 'zh yue ja'),
  hangul: facts(/\p{sc=Hangul}/u, 'kore hang', 'ko'),
  cyrillic: facts(/\p{sc=Cyrillic}/u, 'cyrl', 'ru uk be bg sr mk kk ky mn tg tt ba cv'),
  latin: facts(
    /\p{sc=Latin}/u,
    'latn',
    `en de fr es it pt nl sv no nb nn da fi is pl cs sk sl hr bs sr ro hu tr az uz lt lv et ga cy eu ca gl mt sq id
     ms tl fil vi sw af zu xh so ha yo ig tk la eo lb fo gd br oc co rm mi sm to haw ku ceb jv su mg ny st tn ts ve
     nso rw rn lg wo ff`,
  ),
  greek: facts(/\p{sc=Greek}/u, 'grek', 'el'),
  hebrew: facts(/\p{sc=Hebrew}/u, 'hebr', 'he iw yi'),
  thai: facts(/\p{sc=Thai}/u, 'thai', 'th'),
  devanagari: facts(/\p{sc=Devanagari}/u, 'deva', 'hi mr ne sa'),
  armenian: facts(/\p{sc=Armenian}/u, 'armn', 'hy'),
  georgian: facts(/\p{sc=Georgian}/u, 'geor', 'ka'),
};

type KnownScript = keyof typeof scripts;
export type Script = KnownScript | 'other';

const knownScripts = Object.keys(scripts) as KnownScript[];

/** Null for what belongs to none: digits, spaces, signs, marks, and the letters that all share. */
export function scriptOf(character: string): Script | null {
  if (/[\P{L}\p{sc=Common}\p{sc=Inherited}]/u.test(character)) return null;
  return knownScripts.find((script) => scripts[script].letters.test(character)) ?? 'other';
}

/** A tag that names its script ("sr-Latn") is written in that one only. */
export function scriptsWrittenBy(tag: string | null): Script[] {
  const [primary = '', ...subtags] = tag?.toLowerCase().split('-') ?? [];
  const named = subtags.flatMap((subtag) =>
    knownScripts.filter((one) => scripts[one].subtags.includes(subtag)),
  );
  return named.length > 0
    ? named.slice(0, 1)
    : knownScripts.filter((one) => scripts[one].languages.includes(primary));
}

export function usualLanguageOf(script: KnownScript): string | null {
  return scripts[script].languages[0] ?? null;
}
