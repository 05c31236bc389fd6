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

export function isGoingOn({ status, endsAt }: EmergencyAlertMark, now: Date): boolean {
  return status === 'active' && (endsAt === null || endsAt > now);
}
