import { readObject } from '../host/readers.ts';
import { optionalString } from '../network/contractReaders.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import type { AccountRepositoryException } from './contract/AccountRepositoryException.ts';
import type { AccountVisit } from './visit/AccountVisit.ts';
import { ForWhoeverLeft } from './visit/ForWhoeverLeft.ts';

export interface SessionEnd {
  readonly reason: string;
  /** The server's own sentence. */
  readonly message: string | null;
}

const titles: ReadonlyMap<string, TextKey> = new Map([
  ['password_reset', 'signedOut.passwordReset'],
  ['password_changed', 'signedOut.passwordChanged'],
  ['account_switched_off', 'signedOut.switchedOff'],
  ['device_removed', 'signedOut.deviceRemoved'],
  ['access_removed', 'signedOut.accessRemoved'],
]);

const last = new ForWhoeverLeft<SessionEnd>(300_000);

/** The server says with a 401 why it ended a session; the sign-in page tells the person. */
export const WhyTheSessionEnded = {
  heard(body: unknown, whose?: AccountVisit | null): void {
    const error = readObject(readObject(body)?.error);
    const reason = error && optionalString(error, 'reason');
    if (error?.code !== 'customer_auth_invalid_token' || !reason || !titles.has(reason)) return;
    last.say({ reason, message: optionalString(error, 'message') }, whose);
  },

  /** It will not be renewed, and the failure says what has to be done. */
  notRenewed({ code, message }: AccountRepositoryException): void {
    last.say({ reason: code, message });
  },

  /** While it is news. The sign-in page says it all the same. */
  get latest(): SessionEnd | null {
    return last.value;
  },

  /** Once, and only while it is news. */
  take: (): SessionEnd | null => last.take(),

  titleKeyFor: (reason: string): TextKey => titles.get(reason) ?? 'signedOut.title',
};
