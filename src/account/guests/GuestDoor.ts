/*
 * Asks a branch on which terms it lets guests in, and fills every field of the result whatever the
 * answer leaves out. An empty address, an empty answer and an `allow_guest` that isn't exactly
 * `true` end in the same closed door, so a caller can't tell them apart.
 */
import { readObject } from '../../host/readers.ts';
import { optionalString } from '../../network/contractReaders.ts';
import { askABranch } from '../servers/askABranch.ts';

/** Whether a branch lets guests in, and on which terms. */
export interface GuestDoorInfo {
  readonly open: boolean;
  /** The name of the channel that guests join. */
  readonly channel: string;
  readonly branch: string;
  /**
   * Whole minutes: 44.6 becomes 45, and an answer without a number becomes 0.
   */
  readonly visitMinutes: number;
  readonly needsCode: boolean;
  /**
   * Like the two below, true unless the branch says `false`; `needsCode` is the other way round.
   */
  readonly mayTalk: boolean;
  readonly mayChat: boolean;
  /** There is room for one more. */
  readonly placeFree: boolean;
}

const closedDoor: GuestDoorInfo = {
  open: false,
  channel: '',
  branch: '',
  visitMinutes: 0,
  needsCode: false,
  mayTalk: true,
  mayChat: true,
  placeFree: true,
};

export const GuestDoor = {
  async ask(panelCode: string, serverAddress: string): Promise<GuestDoorInfo> {
    const address = serverAddress.trim();
    const data = address ? await askABranch(address, panelCode, '/auth/guest-access') : null;
    if (data?.allow_guest !== true) return closedDoor;
    const minutes = data.visit_minutes;
    return {
      open: true,
      channel: optionalString(readObject(data.guest_channel) ?? {}, 'name') ?? '',
      branch: optionalString(data, 'branch_name') ?? '',
      visitMinutes: typeof minutes === 'number' ? Math.round(minutes) : 0,
      needsCode: data.needs_code === true,
      mayTalk: data.may_talk !== false,
      mayChat: data.may_chat !== false,
      placeFree: data.place_free !== false,
    };
  },
};
