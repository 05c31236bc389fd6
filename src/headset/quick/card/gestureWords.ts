/*
 * Puts gestures into translated words, alone or as a sentence about the whole headset.
 */
import { t } from '../../../ui/texts/PttLocalizations.ts';
import type { Gesture } from '../records/Gesture.ts';
import type { HeadsetGestureMap } from '../records/HeadsetGestureMap.ts';

/** "one tap", within a sentence. */
export const gestureWords = (gesture: Gesture): string => t(`livedebug.q.g.${gesture}`);

/** What this headset's gestures do. */
export function mapWords({ talk, sos }: HeadsetGestureMap): string {
  // Talk is looked at first, so a headset that can only raise SOS still gets the sentence about no
  // talk.
  if (!talk) return t('livedebug.q.headsetMapNoTalk');
  if (!sos) return t('livedebug.q.headsetMapNoSos', { talk: gestureWords(talk) });
  return t('livedebug.q.headsetMap', { talk: gestureWords(talk), sos: gestureWords(sos) });
}
