import { type HostArguments, hostLink, mayBeYes } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { readInt, readObject, readText } from '../readers.ts';

/** What the phone's push-to-talk service asks of the app, each by the word the host uses. */
export const pttServiceActions = [
  'openSession',
  'leaveChannel',
  'hotkeyDown',
  'hotkeyUp',
  'sosHotkey',
  'pttToggle',
  'pttBegin',
  'pttEnd',
  'headsetSos',
] as const;

export type PttServiceAction = (typeof pttServiceActions)[number];

export interface PttServiceSessionSnapshot {
  active: boolean;
  running: boolean;
  channelName: string | null;
  content: string | null;
  leaveRequested: boolean;
}

const name = 'corvane/ptt_session_service';
/** Who called for help longer ago has found another way, and an SOS that goes out now would send people astray. */
const actionStandsFor = 10 * 60_000;

/** The service that keeps a talk channel alive while the app is away. A browser has none. */
export const pttSessionServiceChannel = {
  isThere: inAndroidHost,

  /** Whether the service started. One that is late to say so may yet do it, and is to be kept up to date. */
  async startSession(notification: HostArguments): Promise<boolean> {
    return mayBeYes(await hostLink.call(name, 'startSession', notification));
  },

  async updateSession(notification: HostArguments): Promise<void> {
    await hostLink.call(name, 'updateSession', notification);
  },

  async stopSession(): Promise<void> {
    await hostLink.call(name, 'stopSession');
  },

  async getSessionState(): Promise<PttServiceSessionSnapshot | 'notAvailable' | 'noAnswerYet'> {
    const answer = await hostLink.call(name, 'getSessionState');
    if (answer.kind !== 'answered') return answer.kind;
    const state = readObject(answer.value);
    if (!state) return 'notAvailable';
    return {
      active: state.active === true,
      running: state.running === true,
      channelName: readText(state.channelName),
      content: readText(state.content),
      leaveRequested: state.leaveRequested === true,
    };
  },

  /** The action that opened the app, if one did and it is not from long ago. The host forgets it. */
  async consumeInitialAction(): Promise<PttServiceAction | null> {
    const told = await hostLink.takeKept(name, 'consumeInitialAction');
    // Some hosts tell the word alone.
    const { action, ageMs } = readObject(told) ?? { action: told };
    return (readInt(ageMs) ?? 0) > actionStandsFor ? null : readPttServiceAction(action);
  },

  /** Whether the user asked from the notification to leave the channel. The host forgets it. */
  async consumePendingLeaveRequest(): Promise<boolean> {
    return (await hostLink.takeKept(name, 'consumePendingLeaveRequest')) === true;
  },

  /** The word comes as the host wrote it, so that an unknown one can be recorded too. */
  onServiceAction(handler: (word: string | null, corr: string | null) => Promise<void>): void {
    hostLink.handleCalls(name, async (method, values) => {
      if (method === 'onServiceAction') await handler(readText(values.action), readText(values.corr));
      return null;
    });
  },
};

export function readPttServiceAction(word: unknown): PttServiceAction | null {
  return pttServiceActions.find((action) => action === word) ?? null;
}
