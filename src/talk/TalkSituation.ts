import type { WhyNotNow } from '../channel/bloc/whyNotNow.ts';
import { PttFloorControlState } from '../channel/PttFloorControlState.ts';
import type { VoiceWay } from '../channel/sound/VoiceWay.ts';
import type { LinkQuality } from '../network/LinkWatch.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { LinkWords } from '../voice/LinkWords.ts';
import type { SoundRecordingButtonProps } from './button/SoundRecordingButton.tsx';

/** Everything on which it depends whether the person may talk now, and what the talk screen says about it. */
export interface TalkSituation {
  readonly floor: PttFloorControlState;
  /** The name of whoever has it; empty where nobody knows. */
  readonly speaker: string;
  readonly isJoined: boolean;
  /** On the way to a channel. */
  readonly isConnecting: boolean;
  /** In words, while somebody calls for help. */
  readonly callForHelp: string | null;
  /** They call for help themselves. */
  readonly isInDistress: boolean;
  /** The names of those who call for help and can't be heard now, since their line has broken. */
  readonly callersCutOff: readonly string[];
  /** They have the right to, on this channel. */
  readonly mayTalk: boolean;
  /** What keeps them from it just now. */
  readonly whyNot: WhyNotNow | null;
  /** An operator keeps them from talking anywhere, for a while or for good. */
  readonly isRestricted: boolean;
  readonly isMuted: boolean;
  readonly voiceWay: VoiceWay;
  /** No other device is on the channel. */
  readonly isAlone: boolean;
  /** How good the connection of whoever speaks is. */
  readonly speakersLink: LinkQuality;
  /** Somebody talks by a key or a headset. */
  readonly isPressedElsewhere: boolean;
  /** Their last press, once its talk is over. */
  readonly cutOffBy: object | null;
  /** A key is held to talk, in vain. */
  readonly isKeyRefused: boolean;
  /** A finger rests on the talk button, and would have to press anew. */
  readonly isHeldInVain: boolean;
  /** The browser plays no voice until the person has touched the page. */
  readonly isSilent: boolean;
  /** The person has cut the sound off. */
  readonly isCut: boolean;
}

export type TalkButtonState = Omit<
  SoundRecordingButtonProps,
  'onPressStart' | 'onPressEnd' | 'howItEnded' | 'howMuchRoom'
>;

export const TalkSituation = {
  button(now: TalkSituation): TalkButtonState {
    const { floor, isJoined, mayTalk, whyNot, isPressedElsewhere } = now;
    const enabled = isJoined && mayTalk && !whyNot;
    const mayCutIn = enabled && !floor.local && PttFloorControlState.isTaken(floor);
    return {
      enabled,
      whisperedTo: whyNot?.look === 'whisper',
      blockedBySpeaker: isJoined && whyNot?.look === 'blocked',
      blockedMessage: isJoined && !mayTalk ? t('ptt.listenOnly') : (whyNot?.refusal() ?? askForQuiet(now)),
      mayCutIn,
      cutInHint: mayCutIn ? askToThinkTwice(now) : '',
      externalActive: isPressedElsewhere && isJoined && mayTalk,
      // During their own SOS, they are heard without the key.
      isKeyRefused: now.isKeyRefused && !PttFloorControlState.isTheirTalk(floor),
      cutOffBy: now.cutOffBy,
    };
  },

  /** What is wrong with the connection of whoever speaks; null when nothing is, or nobody does. */
  speakersLink({ floor, speaker, isJoined, speakersLink }: TalkSituation): string | null {
    if (!isJoined || !PttFloorControlState.isTaken(floor)) return null;
    if (floor.status === 'busy' || !floor.local) return LinkWords.about(speaker, speakersLink);
    if (speakersLink === 'weak') return t('ptt.link.mineWeak');
    return speakersLink === 'bad' ? t('ptt.link.mineVeryWeak') : null;
  },
};

/** Read by whoever presses during a colleague's SOS, where the service lets nobody answer. */
function askForQuiet({ isJoined, whyNot, floor, callForHelp, isInDistress }: TalkSituation): string | null {
  const isForTheSos = !floor.local && PttFloorControlState.isForAnSos(floor);
  const isLeftUnsaid = callForHelp !== null && PttFloorControlState.isAPlainNo(floor);
  if (!isJoined || whyNot || isInDistress || (!isForTheSos && !isLeftUnsaid)) return null;
  return NoticeWords.join(callForHelp ?? '', t('ptt.keepTheChannelClear'));
}

/** Nothing during an SOS: the channel says enough of that. */
function askToThinkTwice({ floor, speaker }: TalkSituation): string {
  if (PttFloorControlState.isForAnSos(floor)) return '';
  return speaker ? t('ptt.mayCutIn', { name: speaker }) : t('ptt.mayCutInNoName');
}
