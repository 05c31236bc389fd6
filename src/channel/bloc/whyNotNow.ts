import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import type { AnyTextKey } from '../../ui/texts/TextKey.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import type { PttFloorControlState } from '../PttFloorControlState.ts';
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
  /** Where it is about somebody else, about whom. */
  readonly holds: (floor: Floor, session: Session) => Somebody | boolean | null;
  /** On the phone's notice. */
  readonly notice: AnyTextKey;
}

const isCut = () => AudioRouteController.instance.speakerOutputMuted;

/** What keeps somebody from talking just now. The first that holds counts. */
const reasons = {
  notBack: {
    holds: ({ status }) => status === 'reconnecting',
    notice: 'notice.onChannel.reconnecting',
  },
  youWhisper: {
    holds: (_floor, { whisperingTo: { value: socketId }, participants }) =>
      socketId !== null && {
        socketId,
        name: participants.find((one) => one.socketId === socketId)?.name ?? null,
      },
    notice: 'notice.onChannel.youWhisper',
  },
  /** The other one hears nothing yet, but the first words are for them alone, too. */
  whisperBegins: {
    holds: (_floor, { isWhispering }) => isWhispering,
    notice: 'ptt.connecting',
  },
  unheardWhisper: {
    holds: (_floor, { whisperToMe }) => isCut() && whisperToMe.value,
    notice: 'notice.onChannel.theyWhisperUnheard',
  },
  theyWhisper: {
    holds: (_floor, { whisperToMe }) => whisperToMe.value,
    notice: 'notice.onChannel.theyWhisper',
  },
  theyTalk: {
    holds: (floor) => !TheTalkFloor.afterTheFloorChanged(floor) && holderOf(floor),
    notice: 'notice.onChannel.theyTalk',
  },
} satisfies Record<string, Reason>;

export interface WhyNotNow {
  /** Names are looked up as late as here: one that can't be found must not cost a press. */
  readonly notice: () => string;
}

export function whyNotNow(floor: Floor, session: Session): WhyNotNow | null {
  for (const reason of Object.values<Reason>(reasons)) {
    const about = reason.holds(floor, session);
    if (about) return inWords(reason, about === true ? null : about);
  }
  return null;
}

/** Whoever speaks, also where this person may cut in. */
export const theyTalk = (floor: Floor): WhyNotNow => inWords(reasons.theyTalk, holderOf(floor));

const holderOf = ({ holderSocketId, name }: Floor): Somebody => ({ socketId: holderSocketId, name });

function inWords({ notice }: Reason, about: Somebody | null): WhyNotNow {
  const name = () => about && sessionHooks.all.nameOver(about.socketId, about.name ?? '');
  return {
    notice: () => NoticeWords.format(notice, { name: name() || NoticeWords.text('notice.someone') }),
  };
}
