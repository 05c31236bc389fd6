import { useEffect } from 'react';
import EarIcon from '~icons/material-symbols/hearing-rounded';
import { whyNotNow } from '../channel/bloc/whyNotNow.ts';
import { PttFloorControlState } from '../channel/PttFloorControlState.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { getIt } from '../services.ts';
import { useIsInFront } from '../ui/pages/thisPage.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { useValue } from '../ui/useValue.ts';

const dedupeKey = 'whisper';
const noWhisperLasts = 3_600_000;

/**
 * Whoever whispers from a page over this one, or is whispered to there, reads it there, too, for as long as it lasts: only
 * two people hear what is said.
 */
export function WhisperInPassing() {
  const session = getIt.get(SocketRepository);
  const isWhispering = useValue(session.whisperingTo) !== null;
  const isWhisperedTo = useValue(session.whisperToMe) !== null;
  useValue(DirectoryNames.instance.changes);
  const isInFront = useIsInFront();
  const isToldHere = (isWhispering || isWhisperedTo) && !isInFront;
  // Whoever has the floor meanwhile is heard by all: it may be this person, with an SOS or a talk.
  const line = isToldHere && whyNotNow(PttFloorControlState.idle, session)?.card().line;
  useEffect(() => {
    if (!line) return;
    AppNotifications.instance.info(line, { icon: EarIcon, dedupeKey, duration: noWhisperLasts });
    return () => AppNotifications.instance.takeBack(dedupeKey);
  }, [line]);
  return null;
}
