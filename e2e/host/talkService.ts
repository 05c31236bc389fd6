import type { PttServiceAction } from '../../src/host/channels/pttSessionServiceChannel.ts';
import type { HostWire, Values } from './HostWire.ts';

const channel = 'corvane/ptt_session_service';

/** The foreground service that keeps a channel alive, with its notice, and the headset's buttons that it hears. */
export function talkService(wire: HostWire, heardPress: (action: string, corr: string) => boolean) {
  let isLeaveRequested = false;
  let initialAction: PttServiceAction | null = null;
  let presses = 0;

  const service = {
    /** What it shows; null while it has no session. */
    notice: null as Values | null,
    /** False beside a notice: the phone has ended the service, and the session is only remembered. */
    isRunning: false,

    /** On the notice, a key or a headset. Over when the app has acted on it, or is not there to. */
    async press(action: PttServiceAction): Promise<void> {
      if (!service.isRunning) throw new Error(`No service runs that could hear ${action}.`);
      const corr = `press-${++presses}`;
      if (['pttToggle', 'headsetSos'].includes(action) && !heardPress(action, corr)) return;
      const answer = await wire.callTheApp(channel, 'onServiceAction', { action, corr });
      if (answer !== undefined) return;
      // A talk that began long after its press would surprise.
      if (action === 'leaveChannel') isLeaveRequested = true;
      else if (['openSession', 'sosHotkey', 'headsetSos'].includes(action)) initialAction = action;
    },
  };

  wire.answer(channel, {
    startSession(notice) {
      service.notice = notice;
      service.isRunning = true;
      isLeaveRequested = false;
      return true;
    },
    updateSession(notice) {
      if (service.isRunning) service.notice = notice;
    },
    stopSession() {
      service.notice = null;
      service.isRunning = false;
    },
    getSessionState: () => ({
      active: service.notice !== null,
      running: service.isRunning,
      channelName: service.notice?.channelName,
      content: service.notice?.content,
      leaveRequested: isLeaveRequested,
    }),
    consumeInitialAction() {
      const action = initialAction;
      initialAction = null;
      return action;
    },
    consumePendingLeaveRequest() {
      const wasRequested = isLeaveRequested;
      isLeaveRequested = false;
      return wasRequested;
    },
  });
  return service;
}
