import { useEffect } from 'react';
import EarIcon from '~icons/material-symbols/hearing-rounded';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { getIt } from '../services.ts';
import { useIsInFront } from '../ui/pages/thisPage.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { useValue } from '../ui/useValue.ts';
import type { TalkScreen } from './useTalkScreen.ts';

const dedupeKey = 'whisper';
const noWhisperLasts = 3_600_000;

/**
 * Whoever whispers from a page over this one, or is whispered to there, reads it there, too, for as long as it lasts: only
 * two people hear what is said.
 */
export function WhisperInPassing({ talkButton }: { talkButton: Pick<TalkScreen['talkButton'], 'floor'> }) {
  const { whisperingTo, whisperToMe } = getIt.get(SocketRepository);
  const isWhispering = useValue(whisperingTo) !== null;
  const isWhisperedTo = useValue(whisperToMe) !== null;
  const { line } = useValue(talkButton.floor);
  const isInFront = useIsInFront();
  useEffect(() => {
    if (!(isWhispering || isWhisperedTo) || isInFront) return;
    AppNotifications.instance.info(line, { icon: EarIcon, dedupeKey, duration: noWhisperLasts });
    return () => AppNotifications.instance.takeBack(dedupeKey);
  }, [isWhispering, isWhisperedTo, isInFront, line]);
  return null;
}
