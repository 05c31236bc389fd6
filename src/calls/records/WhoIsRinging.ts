import type { CallState } from './CallState.ts';

/** Whether anything rings for this person. */
export interface WhoIsRinging {
  /** The server answered, or nobody is signed in and there was nothing to ask. Only then is a ring taken down. */
  readonly reachable: boolean;
  /** Of whatever status. */
  readonly call: CallState | null;
  /** Why the server could not be asked. */
  readonly error: string;
}

export const WhoIsRinging = {
  toText({ reachable, call, error }: WhoIsRinging): string {
    if (!reachable) return error ? `could not ask (${error})` : 'could not ask';
    return call ? `${call.callId} ${call.status}` : 'nothing ringing';
  },
};
