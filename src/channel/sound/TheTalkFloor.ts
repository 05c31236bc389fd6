import { PttFloorControlState } from '../PttFloorControlState.ts';

/** What a talk screen knows besides the floor itself. */
export interface TalkSurroundings {
  readonly joined: boolean;
  /** Whoever speaks now, if their name is known. */
  readonly speaker: string;
  readonly whisperedTo: boolean;
}

type Floor = PttFloorControlState;

/** What the floor means to whoever wants to talk, by the talk button, a key or a headset. */
export const TheTalkFloor = {
  mayCutInOnSomebodySpeaking(floor: Floor, around: TalkSurroundings): boolean {
    return concernsSomebodyElse(floor, around) && mayTalkOver(floor) && somebodySpeaks(floor, around);
  },

  /** A speaker who is only known by name blocks those alone who may not speak anyway. */
  blockedBySomebodySpeaking(floor: Floor, around: TalkSurroundings, maySpeak: boolean): boolean {
    if (!concernsSomebodyElse(floor, around) || mayTalkOver(floor)) return false;
    return somebodySpeaks(floor, maySpeak ? { ...around, speaker: '' } : around);
  },

  /** Whether this person may ask for the floor from now on. */
  afterTheFloorChanged(floor: Floor): boolean {
    const { status, local } = floor;
    if (PttFloorControlState.isTaken(floor)) return local || mayTalkOver(floor);
    return status !== 'reconnecting';
  },
};

const concernsSomebodyElse = ({ local }: Floor, { joined, whisperedTo }: TalkSurroundings): boolean =>
  joined && !whisperedTo && !local;

/** Not over somebody of the same rank. Whoever calls for help must be answered: whether they can be, the service decides. */
const mayTalkOver = (floor: Floor): boolean =>
  PttFloorControlState.isForAnSos(floor) ||
  (floor.myPriority !== null && floor.holderPriority !== null && floor.holderPriority < floor.myPriority);

function somebodySpeaks(floor: Floor, { speaker }: TalkSurroundings): boolean {
  return PttFloorControlState.isTaken(floor) || (PttFloorControlState.isFree(floor) && speaker.trim() !== '');
}
