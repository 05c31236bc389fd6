/*
 * Gives an object that satisfies SocketRepository without a connection: its state is idle or
 * empty, and its methods do nothing or resolve at once. The own fields of one new SessionEvents
 * are spread in first, so the members written below win over any of the same name. Whoever imports
 * this shares the one object, its event fields included.
 */
import { PttFloorControlState } from './PttFloorControlState.ts';
import type { SocketRepository } from './SocketRepository.ts';
import { SessionEvents } from './session/SessionEvents.ts';

/** Stands in where there is no voice service: nobody is there, and nothing is sent. */
export const noSocketRepository: SocketRepository = {
  ...new SessionEvents(),
  socketId: null,
  isOwnSocket: () => false,
  participants: [],
  currentFloorState: PttFloorControlState.idle,
  colleaguesSos: [],
  isMyPlaceElsewhere: false,
  async requestRtcAdmission() {},
  async connect() {},
  async joinRoom() {},
  leaveChannel() {},
  closeSocketForSwitch() {},
  restoreJoinedSessionSnapshot() {},
  async ensureChannelSession() {},
  async push() {},
  async release() {},
  async setVoicesVolume() {},
  // Resolves to false and doesn't reject, so a caller that awaits it needs no catch.
  message: async () => false,
  privateMessage: async () => false,
  handleStatus() {},
  tellWhetherWhispersAreOpen() {},
  pttWhispering() {},
  endPttWhispering() {},
  sos: {
    isHeard: false,
    room: undefined,
    leavesItsAlert: false,
    takeUp() {},
    countDown() {},
    async sosStart() {},
    async sosEnd() {},
    noChannelComes() {},
  },
  sendLocation() {},
  sendReaction() {},
  onRejoinRefused: null,
  async forget() {},
};
