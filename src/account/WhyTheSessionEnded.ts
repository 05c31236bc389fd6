import { readObject } from '../host/readers.ts';
import { optionalString } from '../network/contractReaders.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';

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

const rememberedFor = 300_000;

let heard: (SessionEnd & { at: number }) | null = null;

/** The server says with a 401 why it ended a session; the sign-in page tells the person. */
export const WhyTheSessionEnded = {
  heard(body: unknown): void {
    const error = readObject(readObject(body)?.error);
    const reason = error && optionalString(error, 'reason');
    if (error?.code !== 'customer_auth_invalid_token' || !reason || !titles.has(reason)) return;
    heard = { reason, message: optionalString(error, 'message'), at: Date.now() };
  },

  /** Once, and only while it is news. */
  take(): SessionEnd | null {
    const last = heard;
    heard = null;
    return last && Date.now() - last.at <= rememberedFor ? last : null;
  },

  titleKeyFor: (reason: string): TextKey => titles.get(reason) ?? 'signedOut.title',
};
