import { preferredTagFor, primaryOf } from '../../../host/speech/deviceTagFor.ts';
import type { PhoneTtsEngine } from '../PhoneTtsEngine.ts';
import { readSpokenLanguage, type SpokenLanguage } from '../SpokenLanguage.ts';
import { tagsIn, voiceTagsIn } from './voiceTags.ts';

type Wait = (ms: number) => Promise<unknown>;

const alwaysListed = ['en', 'fa'];
const askedAtOnce = 8;

/** Every language that the engine names, after English and Persian where it lacks them. */
export async function languagesOf(engine: PhoneTtsEngine, wait: Wait): Promise<SpokenLanguage[]> {
  const voiceTags = voiceTagsIn(await engine.getVoices());
  const tags = tagsIn([...voiceTags, ...(await engine.getLanguages())]).sort();
  if (tags.length === 0) return [];

  const answers = await whichAreInstalled(engine, tags, wait);
  const isInstalled = (tag: string) =>
    answers || voiceTags.length > 0 ? (answers?.get(tag) ?? voiceTags.includes(tag)) : null;
  const lacking = alwaysListed.filter((language) => !tags.some((tag) => primaryOf(tag) === language));
  return [
    ...lacking.map((language) => readSpokenLanguage(false, false, preferredTagFor(language))),
    ...tags.map((tag) => readSpokenLanguage(isInstalled(tag), true, tag)),
  ];
}

/** A few at a time: an engine is slow to tell, and the screen must go on meanwhile. */
async function whichAreInstalled(engine: PhoneTtsEngine, tags: readonly string[], wait: Wait) {
  let answers: Map<string, boolean> | null = null;
  for (let from = 0; from < tags.length; from += askedAtOnce) {
    const answer = await engine.whichAreInstalled(tags.slice(from, from + askedAtOnce));
    if (answer) answers = new Map<string, boolean>([...(answers ?? []), ...answer]);
    await wait(0);
  }
  return answers;
}
