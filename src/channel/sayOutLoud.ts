import type { ObservableInput } from 'rxjs';
import { somebodyLooks } from '../host/somebodyLooks.ts';
import { PttLocalizations, t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';

export interface SpokenCue {
  /** Goes before everything else that waits to be read. */
  readonly isSos: boolean;
  readonly languageTag: string;
  /** It stays true for a while, and can be said once somebody else has finished. */
  readonly mayWait?: boolean;
  /** It tells that the microphone is open, and is said over it. */
  readonly isOverTheMicrophone?: boolean;
  /**
   * The end of what the words belong to, such as a question, a ring or a state. They go with it, also in the middle of
   * a sentence: when the promise is settled, or the observable gives its first value or ends.
   */
  readonly until?: ObservableInput<unknown>;
}

/** Gives true once the words have been said to their end. */
type SpeakCue = (text: string, cue: SpokenCue) => Promise<unknown>;

let speakCue: SpeakCue | null = null;

/** Speech lives above the channel, so it hands itself in. */
export function speakCuesWith(speak: SpeakCue | null): void {
  speakCue = speak;
}

/** For somebody who isn't looking at the screen. Whether they could hear all of it; it never fails. */
export function sayOutLoud(key: TextKey, how: Pick<SpokenCue, 'mayWait' | 'until'> = {}): Promise<boolean> {
  return say(t(key), { isSos: key.startsWith('sos.'), ...how });
}

export const sayWhoCalls = (name: string): Promise<boolean> => say(t('call.beside', { name }));

/** Only into somebody's ears: a loudspeaker would say it to the channel too. */
export const sayOverTheMicrophone = (key: TextKey, how: Pick<SpokenCue, 'until'> = {}): Promise<boolean> =>
  say(t(key), { isOverTheMicrophone: true, ...how });

/**
 * What stands on the screen in the same words. It is still true once others have finished speaking. Never fails. `looks` for
 * whoever knows better: the screen may be on, and nobody before it.
 */
export async function sayToWhoeverDoesNotLook(
  words: string,
  { looks = somebodyLooks(), ...owner }: Pick<SpokenCue, 'until'> & { looks?: boolean } = {},
): Promise<boolean> {
  return !looks && say(words, { mayWait: true, ...owner });
}

async function say(words: string, how: Partial<SpokenCue> = {}): Promise<boolean> {
  const languageTag = PttLocalizations.of().language === 'fa' ? 'fa-IR' : 'en-US';
  try {
    return (await speakCue?.(words, { isSos: false, ...how, languageTag })) === true;
  } catch {
    // The screen shows it too.
    return false;
  }
}
