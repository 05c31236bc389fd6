import { ServerClock } from '../account/requests/ServerClock.ts';
import { readObject } from '../host/readers.ts';
import { enumToken, optionalDateTime, optionalInt } from '../network/contractReaders.ts';

/** Makes a message or an alert an emergency alert of the branch. */
export interface EmergencyAlertMark {
  readonly id: number;
  readonly status: 'active' | 'withdrawn' | 'over';
  readonly endsAt: Date | null;
}

export function readEmergencyAlertMark(value: unknown): EmergencyAlertMark | null {
  const json = readObject(value) ?? {};
  const id = optionalInt(json, 'id') ?? 0;
  if (id < 1) return null;
  const word = enumToken(json.status);
  const status = word === 'withdrawn' || word === 'over' ? word : 'active';
  return { id, status, endsAt: optionalDateTime(json, 'ends_at') };
}

/** `now` is the device's time, which may be wrong: an alarm ends by the server's. */
export function isGoingOn({ status, endsAt }: EmergencyAlertMark, now = new Date()): boolean {
  return status === 'active' && (endsAt === null || endsAt.getTime() > ServerClock.at(now.getTime()));
}
