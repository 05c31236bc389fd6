import { ServiceKey } from '../services.ts';
import type { SocketRepositoryImpl } from './SocketRepositoryImpl.ts';
import type { SessionEvents } from './session/SessionEvents.ts';
import type { OwnSosCall } from './sos/OwnSosCall.ts';

/** What the state holders hear from the channel that the person is on, and what they ask of it. */
export type SocketRepository = Pick<
  SocketRepositoryImpl,
  | keyof SessionEvents
  | 'socketId'
  | 'isOwnSocket'
  | 'participants'
  | 'currentFloorState'
  | 'isWhispering'
  | 'colleaguesSos'
  | 'callersCutOff'
  | 'isMyPlaceElsewhere'
  | 'requestRtcAdmission'
  | 'connect'
  | 'joinRoom'
  | 'leaveChannel'
  | 'closeSocketForSwitch'
  | 'restoreJoinedSessionSnapshot'
  | 'ensureChannelSession'
  | 'push'
  | 'release'
  | 'setVoicesVolume'
  | 'message'
  | 'privateMessage'
  | 'handleStatus'
  | 'tellWhetherWhispersAreOpen'
  | 'blocksChanged'
  | 'pttWhispering'
  | 'endPttWhispering'
  | 'sendLocation'
  | 'sendReaction'
  | 'onRejoinRefused'
  | 'onSosKeptOut'
  | 'forget'
> & {
  /** This person's own call for help. `ownSos` tells what becomes of it. */
  readonly sos: Pick<
    OwnSosCall,
    | 'takesTheMicrophone'
    | 'isOnTheAir'
    | 'isCarried'
    | 'room'
    | 'leavesItsAlert'
    | 'endsWithThePage'
    | 'isLeftElsewhere'
    | 'endTheOneElsewhere'
    | 'takeUp'
    | 'countDown'
    | 'sosStart'
    | 'sosEnd'
    | 'noChannelComes'
  >;
};

export const SocketRepository = new ServiceKey<SocketRepository>('SocketRepository');
