/*
 * Maps each reason for which a picture or video is not shown to a symbol and a few words.
 */
import NoPicture from '~icons/material-symbols/hide-image-outline-rounded';
import Phone from '~icons/material-symbols/phone-android-outline-rounded';
import NoSignal from '~icons/material-symbols/signal-disconnected-rounded';
import TimerOff from '~icons/material-symbols/timer-off-outline-rounded';
import EyeOff from '~icons/material-symbols/visibility-off-outline-rounded';
import type { MediaRefusal } from '../../../messages/MediaRefusal.ts';

/**
 * The check with satisfies makes a reason without an entry, or an entry without a reason, a type
 * error, while each entry keeps its own exact type.
 */
export const refusalWords = {
  notOnWeb: { Icon: Phone, words: 'Open this on your phone' },
  expired: { Icon: TimerOff, words: 'This has gone' },
  alreadyOpened: { Icon: EyeOff, words: 'Opened once already' },
  gone: { Icon: NoPicture, words: 'This is not here' },
  couldNotLoad: { Icon: NoSignal, words: 'Could not load it' },
  tooLarge: { Icon: NoPicture, words: 'Too large to show' },
} satisfies Record<MediaRefusal, unknown>;
