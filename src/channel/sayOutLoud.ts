import { somebodyLooks } from '../host/somebodyLooks.ts';
import { PttLocalizations, t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';

interface SpokenCue {
  /** Goes before everything else that waits to be read. */
  readonly isSos: boolean;
  readonly languageTag: string;
}

type SpeakCue = (text: string, cue: SpokenCue) => Promise<unknown>;

let speakCue: SpeakCue | null = null;

/** Speech lives above the channel, so it hands itself in. */
export function speakCuesWith(speak: SpeakCue | null): void {
  speakCue = speak;
}

/** For somebody who isn't looking at the screen. It never fails. */
export function sayOutLoud(key: TextKey, languageTag?: string): Promise<void> {
  return say(t(key), key.startsWith('sos.'), languageTag);
}

export const sayWhoCalls = (name: string): Promise<void> => say(t('call.beside', { name }));

/** What stands on the screen in the same words. */
export function sayToWhoeverDoesNotLook(words: string): void {
  if (!somebodyLooks()) void say(words);
}

async function say(words: string, isSos = false, languageTag?: string): Promise<void> {
  const spoken = PttLocalizations.of().language === 'fa' ? 'fa-IR' : 'en-US';
  try {
    await speakCue?.(words, { isSos, languageTag: languageTag ?? spoken });
  } catch {
    // The screen shows it too.
  }
}
