import { useEffect } from 'react';
import EarIcon from '~icons/material-symbols/hearing-rounded';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { getIt } from '../services.ts';
import { useIsInFront } from '../ui/pages/thisPage.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { useValue } from '../ui/useValue.ts';
import type { TalkScreen } from './useTalkScreen.ts';

const dedupeKey = 'own-whisper';
const noWhisperLasts = 3_600_000;

/** On a phone, people are whispered to from a page over this one. It is said there, too, for as long as it lasts. */
export function WhisperInPassing({ talkButton }: { talkButton: Pick<TalkScreen['talkButton'], 'floor'> }) {
  const isWhispering = useValue(getIt.get(SocketRepository).whisperingTo) !== null;
  const { line } = useValue(talkButton.floor);
  const isInFront = useIsInFront();
  useEffect(() => {
    if (!isWhispering || isInFront) return;
    AppNotifications.instance.info(line, { icon: EarIcon, dedupeKey, duration: noWhisperLasts });
    return () => AppNotifications.instance.takeBack(dedupeKey);
  }, [isWhispering, isInFront, line]);
  return null;
}
