import { readObject } from '../../host/readers.ts';
import { type JsonObject, optionalDateTime, optionalString } from '../../network/contractReaders.ts';
import { ServerClock } from '../requests/ServerClock.ts';

/** On what terms a guest is let in. */
export interface GuestPass {
  readonly visitName: string;
  readonly channelName: string;
  readonly branchName: string;
  /** Both by the server's clock, as far as it tells what that says. */
  readonly letInAt: Date;
  readonly expiresAt: Date | null;
  readonly mayTalk: boolean;
}

/** One without its zone is read as one of the device's own, and may be hours off. The `-` of a date is no zone. */
const timeWithItsZone = (json: JsonObject, key: string): number | undefined =>
  /:.*[z+-]/i.test(optionalString(json, key) ?? '') ? optionalDateTime(json, key)?.getTime() : undefined;

export const GuestPass = {
  /** Null when the answer to a sign-in lets in somebody else than a guest. */
  fromLogin(answer: Readonly<Record<string, unknown>>): GuestPass | null {
    if (answer.guest !== true) return null;
    const visit = readObject(answer.guest_visit) ?? {};
    const channel = readObject(answer.guest_channel) ?? {};
    const end = optionalDateTime(visit, 'expires_at');
    const endsAt = timeWithItsZone(visit, 'expires_at');
    const serverTime = timeWithItsZone(answer, 'server_time');
    // Two times without a zone still tell what lies between them.
    const begin = endsAt || serverTime ? null : optionalDateTime(answer, 'server_time');
    const between = begin && end ? (end.getTime() - begin.getTime()) / 1000 : 0;
    const secondsLeft = visit.seconds_left || between;
    const left = typeof secondsLeft === 'number' && secondsLeft > 0 ? Math.round(secondsLeft) * 1000 : 0;
    const now = serverTime ?? (endsAt && left ? endsAt - left : Date.now());
    return {
      visitName: optionalString(visit, 'name') ?? '',
      channelName: optionalString(channel, 'name') ?? '',
      branchName: optionalString(visit, 'branch_name') ?? '',
      letInAt: new Date(now),
      expiresAt: left ? new Date(now + left) : end,
      mayTalk: visit.may_talk !== false,
    };
  },

  /** In milliseconds; null for a visit without an end. */
  timeLeft: ({ expiresAt }: GuestPass, now = ServerClock.at()): number | null =>
    expiresAt && Math.max(0, expiresAt.getTime() - now),

  sayLeft(milliseconds: number): string {
    const seconds = Math.floor(milliseconds / 1000);
    const minutes = Math.ceil(seconds / 60);
    if (minutes <= 1) return seconds > 0 ? 'Less than a minute left' : 'Visit over';
    const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
    return `${[hours && `${hours} h`, rest && `${rest} min`].filter(Boolean).join(' ')} left`;
  },
};
