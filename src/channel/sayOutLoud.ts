import { PttLocalizations } from '../ui/texts/PttLocalizations.ts';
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
export async function sayOutLoud(key: TextKey, languageTag?: string): Promise<void> {
  const texts = PttLocalizations.of();
  const spoken = new Intl.Locale(texts.locale).language === 'fa' ? 'fa-IR' : 'en-US';
  const cue = { isSos: key.startsWith('sos.'), languageTag: languageTag ?? spoken };
  try {
    await speakCue?.(texts.text(key), cue);
  } catch {
    // The screen shows it too.
  }
}

/** `outranked`: because somebody is speaking who ranks higher. */
export function sayYouMayNotTalkNow({ outranked = false } = {}): Promise<void> {
  return sayOutLoud(outranked ? 'ptt.mayNotTalkHigherRank' : 'ptt.mayNotTalkNow');
}
