/*
 * Holds the notice of one call and the last press on it that the app did not take. Such a press
 * waits until the app asks for it, and is handed out once.
 */
import type { HostWire, Values } from './HostWire.ts';

const channel = 'corvane/call_service';

/** The notice of a call in progress. */
export function callService(wire: HostWire, mayBegin: () => boolean) {
  let pending: string | null = null;

  const service = {
    /** What it shows; null without a call. */
    notice: null as Values | null,

    async press(action: 'hangUp' | 'mute' | 'unmute' | 'openCall'): Promise<void> {
      if (!service.notice) throw new Error(`There is no notice on which to press ${action}.`);
      if ((await wire.callTheApp(channel, action, {})) === undefined) pending = action;
    },
  };

  wire.answer(channel, {
    startCall(notice) {
      if (mayBegin()) service.notice = notice;
    },
    updateCall(notice) {
      // An update that comes after the call has stopped must not bring the notice back.
      service.notice &&= notice;
    },
    stopCall() {
      service.notice = null;
    },
    consumePendingAction() {
      const action = pending;
      pending = null;
      return action;
    },
  });
  return service;
}
