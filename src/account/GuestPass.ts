import { readObject } from '../host/readers.ts';
import { optionalDateTime, optionalString } from './contract/contractReaders.ts';

/** On what terms a guest is let in. */
export interface GuestPass {
  readonly visitName: string;
  readonly channelName: string;
  readonly branchName: string;
  readonly expiresAt: Date | null;
  readonly mayTalk: boolean;
}

export const GuestPass = {
  /** Null when the answer to a sign-in lets in somebody else than a guest. */
  fromLogin(answer: Readonly<Record<string, unknown>>, now = Date.now()): GuestPass | null {
    if (answer.guest !== true) return null;
    const visit = readObject(answer.guest_visit) ?? {};
    const channel = readObject(answer.guest_channel) ?? {};
    const secondsLeft = visit.seconds_left;
    // The time left is right even when this device's clock is not.
    const counted = typeof secondsLeft === 'number' && secondsLeft > 0;
    return {
      visitName: optionalString(visit, 'name') ?? '',
      channelName: optionalString(channel, 'name') ?? '',
      branchName: optionalString(visit, 'branch_name') ?? '',
      expiresAt: counted
        ? new Date(now + Math.round(secondsLeft) * 1000)
        : optionalDateTime(visit, 'expires_at'),
      mayTalk: visit.may_talk !== false,
    };
  },
};
