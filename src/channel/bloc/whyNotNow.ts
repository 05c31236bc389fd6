import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { AnyTextKey, TextKey } from '../../ui/texts/TextKey.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import type { RankReason } from '../../voice/Rank.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { SentName } from '../records/SentName.ts';
import type { SocketRepository } from '../SocketRepository.ts';
import { sessionHooks } from '../session/SessionHooks.ts';
import { TheTalkFloor } from '../sound/TheTalkFloor.ts';

type Floor = PttFloorControlState;
type Session = Pick<SocketRepository, 'isWhispering' | 'whisperingTo' | 'whisperToMe' | 'participants'>;

interface Somebody {
  readonly socketId: string | null;
  readonly name: SentName | null;
}

interface Reason {
  /** Whether it is so now. Gives the other person where there is one. */
  readonly holds: (floor: Floor, session: Session) => Somebody | boolean | null;
  /** On the phone's notice. */
  readonly notice: AnyTextKey;
  /** On the talk screen. The name is empty where nobody knows it. */
  readonly card: readonly [title: TextKey, line: (name: string, floor: Floor) => string, hint: TextKey];
  /** Of the card, and in a whisper of the talk button, too. */
  readonly look: 'whisper' | 'blocked' | 'disabled';
  /** They hear it, and nothing is to be read out over it. A whisper is: they must know that only they are meant. */
  readonly isAVoice?: boolean;
  /** For whoever presses the talk button all the same. */
  readonly refusal: (name: string, floor: Floor) => string | null;
}

const because: Record<RankReason, () => string> = {
  team: () => ` ${t('ptt.outrankedByTeam')}`,
  person: () => ` ${t('ptt.outrankedByPerson')}`,
  neither: () => '',
};

const orSomeone = (name: string) => name || t('ptt.someone');
const youWhisper = (name: string) => t('ptt.youAreWhispering', { name: orSomeone(name) });
const theyWhisper = (name: string) => `${orSomeone(name)} ${t('ptt.isWhisperingToYou')}`;
const theySpeak = (name: string) => t('ptt.blockedBySpeaker', { speaker: orSomeone(name) });
const isCut = () => AudioRouteController.instance.speakerOutputMuted;

/**
 * What keeps somebody from talking just now, with all that is said of it. The first that holds counts. A further reason is
 * a row here, and where it looks at a getter, a line in `SocketBloc.changes`. Whether they have the right to talk is asked
 * of `mayTalkHere`.
 */
const reasons = {
  notBack: {
    holds: ({ status }) => status === 'reconnecting',
    notice: 'notice.onChannel.reconnecting',
    card: ['ptt.floorStatus.reconnecting', () => t('ptt.reconnecting'), 'ptt.floorReconnectHint'],
    look: 'disabled',
    refusal: () => null,
  },
  youWhisper: {
    holds: (_floor, { whisperingTo: { value: socketId }, participants }) =>
      socketId !== null && {
        socketId,
        name: participants.find((one) => one.socketId === socketId)?.name ?? null,
      },
    notice: 'notice.onChannel.youWhisper',
    card: ['ptt.floorStatus.whisper', youWhisper, 'ptt.onlyTheyHearYou'],
    look: 'whisper',
    refusal: youWhisper,
  },
  /** The other one hears nothing yet, but the first words are for them alone, too. */
  whisperBegins: {
    holds: (_floor, { isWhispering }) => isWhispering,
    notice: 'ptt.connecting',
    card: ['ptt.floorStatus.whisper', () => t('ptt.connecting'), 'ptt.voiceOpeningHint'],
    look: 'whisper',
    refusal: () => t('ptt.mayNotTalkNow'),
  },
  unheardWhisper: {
    holds: (_floor, { whisperToMe }) => isCut() && whisperToMe.value,
    notice: 'notice.onChannel.theyWhisperUnheard',
    card: ['ptt.floorStatus.whisper', theyWhisper, 'ptt.whisperUnheard'],
    look: 'whisper',
    refusal: theySpeak,
  },
  theyWhisper: {
    holds: (_floor, { whisperToMe }) => whisperToMe.value,
    notice: 'notice.onChannel.theyWhisper',
    card: ['ptt.floorStatus.whisper', theyWhisper, 'ptt.floorWhisperHint'],
    look: 'whisper',
    refusal: theySpeak,
  },
  theyTalk: {
    holds: (floor) => !TheTalkFloor.afterTheFloorChanged(floor) && holderOf(floor),
    notice: 'notice.onChannel.theyTalk',
    card: [
      'ptt.floorStatus.active',
      (name, { status }) =>
        name || status !== 'busy' ? `${orSomeone(name)} ${t('ptt.isSpeaking')}` : t('ptt.floorBusy'),
      'ptt.floorLive',
    ],
    look: 'blocked',
    isAVoice: true,
    refusal: (name, floor) => theySpeak(name) + because[PttFloorControlState.outrankedBecause(floor)](),
  },
} satisfies Record<string, Reason>;

/** In words. Names are looked up no earlier than that: one that can't be found must not cost a press. */
export interface WhyNotNow extends Pick<Reason, 'look'> {
  readonly notice: () => string;
  readonly card: () => Readonly<Record<'title' | 'line' | 'hint', string>> &
    Pick<Reason, 'look' | 'isAVoice'>;
  readonly refusal: () => string | null;
}

export function whyNotNow(floor: Floor, session: Session): WhyNotNow | null {
  for (const reason of Object.values<Reason>(reasons)) {
    const about = reason.holds(floor, session);
    if (about) return inWords(reason, about === true ? null : about, floor);
  }
  return null;
}

/** Whoever speaks, also where this person may cut in. */
export const theyTalk = (floor: Floor): WhyNotNow => inWords(reasons.theyTalk, holderOf(floor), floor);

const holderOf = ({ holderSocketId, name }: Floor): Somebody => ({ socketId: holderSocketId, name });

function inWords(
  { notice, card, look, isAVoice = false, refusal }: Reason,
  about: Somebody | null,
  floor: Floor,
): WhyNotNow {
  const name = () => (about ? sessionHooks.all.nameOver(about.socketId, about.name ?? '') : '');
  const [title, line, usual] = card;
  const hint = usual === 'ptt.floorLive' && isCut() ? 'ptt.whisperUnheard' : usual;
  return {
    look,
    notice: () => NoticeWords.format(notice, { name: name() || NoticeWords.text('notice.someone') }),
    card: () => ({ title: t(title), line: line(name(), floor), hint: t(hint), look, isAVoice }),
    refusal: () => refusal(name(), floor),
  };
}
