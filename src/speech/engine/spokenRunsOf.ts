import { primaryOf } from '../../host/speech/deviceTagFor.ts';
import { normaliseLanguageTag } from '../../messages/languageTags.ts';
import { type Script, scriptOf, scriptsWrittenBy, usualLanguageOf } from './scripts.ts';

/** A stretch of text for one voice. Without a language it is the person's own. */
export interface SpokenRun {
  readonly language: string | null;
  readonly text: string;
}

interface ScriptRun {
  readonly script: Script;
  text: string;
}

const kana = /[\p{sc=Hiragana}\p{sc=Katakana}]/u;
const persianOnly = /[\u067e\u0686\u0698\u06af\u06a9\u06cc]/;

/** Cuts a text where its writing system changes, since a voice reads only its own language well. */
export function spokenRunsOf(text: string, messageLanguage: string | null): SpokenRun[] {
  if (!text.trim()) return [];
  const named = normaliseLanguageTag(messageLanguage);
  const hasKana = kana.test(text);
  const runs: { language: string | null; text: string }[] = [];
  for (const run of scriptRunsOf(text)) {
    const language = languageOfRun(run, named, hasKana);
    const last = runs.at(-1);
    if (last?.language === language) last.text += run.text;
    else runs.push({ language, text: run.text });
  }
  if (runs.length === 0) runs.push({ language: named, text });
  return runs.map((run) => ({ ...run, text: run.text.trim() }));
}

/** What has no script goes with the letters before it, or with the first ones. */
function scriptRunsOf(text: string): ScriptRun[] {
  const runs: ScriptRun[] = [];
  let lead = '';
  for (const character of text) {
    const script = scriptOf(character);
    const last = runs.at(-1);
    if (script && script !== last?.script) runs.push({ script, text: (last ? '' : lead) + character });
    else if (last) last.text += character;
    else lead += character;
  }
  return runs;
}

function languageOfRun({ script, text }: ScriptRun, named: string | null, hasKana: boolean): string | null {
  const written = scriptsWrittenBy(named);
  const primary = primaryOf(named ?? '');
  if (script === 'other') return written.length === 0 ? named : null;
  if (script === 'arabic' && primary === 'ar' && persianOnly.test(text)) return 'fa';
  if (script === 'cjk' && hasKana) return primary === 'ja' ? named : 'ja';
  return written.includes(script) ? named : usualLanguageOf(script);
}
