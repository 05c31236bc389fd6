import { hostLink } from '../HostLink.ts';
import { readText } from '../readers.ts';

export type OngoingCallNotice = { callId: string; title: string; line: string; muted: boolean };

const name = 'corvane/call_service';

/** The phone's notice of a call in progress, with its buttons. A browser has none. */
export const callServiceChannel = {
  async startCall(notice: OngoingCallNotice): Promise<void> {
    await hostLink.call(name, 'startCall', notice);
  },

  async updateCall(notice: OngoingCallNotice): Promise<void> {
    await hostLink.call(name, 'updateCall', notice);
  },

  async stopCall(): Promise<void> {
    await hostLink.call(name, 'stopCall');
  },

  /** What was pressed while the app was not listening. The host forgets it. */
  async consumePendingAction(): Promise<string | null> {
    return readText(await hostLink.takeKept(name, 'consumePendingAction'));
  },

  onAction(handler: (action: string) => void): void {
    hostLink.handleCalls(name, (action) => {
      handler(action);
      return null;
    });
  },
};
