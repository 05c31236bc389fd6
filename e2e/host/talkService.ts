import { setTimeout as after } from 'node:timers/promises';
import type { PttServiceAction } from '../../src/host/channels/pttSessionServiceChannel.ts';
import type { HostWire, Values } from './HostWire.ts';
import type { liveDebug } from './liveDebug.ts';

const channel = 'corvane/ptt_session_service';
/** A second tap within this time makes an SOS of both. */
const secondTapWithin = 400;
/** A headset that sends an edge twice does so within this time. */
const copiedWithin = 1_000;

export interface ButtonEdge {
  readonly edge: 'DOWN' | 'UP';
  /** The same for both edges of a press; 0 where the headset doesn't tell. */
  readonly downTime: number;
  readonly t: number;
}

/** The foreground service that keeps a channel alive, with its notice, and the headset's button that it hears. */
export function talkService(wire: HostWire, debug: ReturnType<typeof liveDebug>, mayBegin: () => boolean) {
  let isLeaveRequested = false;
  let presses = 0;
  /** The headset's presses that have not been let go yet. */
  let heldDown: string[] = [];
  let lastDownAt = 0;
  let tapHeldBack: string | null = null;

  const nextPress = () => `press-${++presses}`;

  function noteEdge(corr: string, { edge, downTime, t }: ButtonEdge): void {
    debug.note('ingress', corr, { key: 'KEYCODE_HEADSETHOOK', edge, down_time: downTime }, t);
  }

  function whyIgnored(): string | null {
    if (debug.listensOnly) return 'listen_only';
    return service.isRunning ? null : 'not_on_a_channel';
  }

  /** Gives whether something comes of the press. */
  function decide(corr: string, intent: PttServiceAction, reason: string, sent = 'sent'): boolean {
    const ignored = whyIgnored();
    const decision = ignored ? { intent: 'none', reason: ignored, sent: '-' } : { intent, reason, sent };
    debug.note('decision', corr, decision);
    return ignored === null;
  }

  async function tellTheApp(action: PttServiceAction, corr: string): Promise<void> {
    const answer = await wire.callTheApp(channel, 'onServiceAction', { action, corr });
    if (answer !== undefined) return;
    // A talk that began long after its press would surprise.
    if (action === 'leaveChannel') isLeaveRequested = true;
    else if (['openSession', 'sosHotkey', 'headsetSos'].includes(action)) {
      service.initialAction = { action, at: Date.now() };
    }
  }

  const service = {
    /** What it shows; null while it has no session. */
    notice: null as Values | null,
    /** False beside a notice: the phone has ended the service, and the session is only remembered. */
    isRunning: false,
    /** What the app did not take, until a page asks for it. */
    initialAction: null as { action: PttServiceAction; at: number } | null,

    /** On the notice, a key or a headset. Over when the app has acted on it, or is not there to. */
    async press(action: PttServiceAction): Promise<void> {
      if (!service.isRunning) throw new Error(`No service runs that could hear ${action}.`);
      const corr = nextPress();
      if (action === 'pttToggle' || action === 'headsetSos') {
        const t = Date.now();
        noteEdge(corr, { edge: 'DOWN', downTime: t, t });
        if (!decide(corr, action, 'pressed')) return;
      }
      await tellTheApp(action, corr);
    },

    async hearKey(keyCode: number, isDown: boolean): Promise<void> {
      const { notice } = service;
      if (!service.isRunning || !notice) return;
      if (notice.pttHotkeyEnabled && notice.pttHotkeyCode === keyCode) {
        await service.press(isDown ? 'hotkeyDown' : 'hotkeyUp');
      } else if (notice.sosHotkeyEnabled && notice.sosHotkeyCode === keyCode && isDown) {
        await service.press('sosHotkey');
      }
    },

    /** What the headset sends, from which the service has yet to tell one tap from two. */
    async hear(edge: ButtonEdge): Promise<void> {
      const isRelease = edge.edge === 'UP';
      if (!isRelease) {
        // The release of the press before got lost.
        if (edge.t - lastDownAt > copiedWithin) heldDown = [];
        lastDownAt = edge.t;
      }
      const released = isRelease ? heldDown.shift() : undefined;
      const corr = released ?? nextPress();
      noteEdge(corr, edge);
      if (released) return;
      const reason = isRelease ? 'tap_from_release' : 'pressed';
      if (!isRelease && heldDown.push(corr) > 1) {
        debug.note('decision', corr, { intent: 'none', reason: 'copy_of_down', sent: '-' });
      } else if (tapHeldBack) {
        tapHeldBack = null;
        if (decide(corr, 'headsetSos', reason)) await tellTheApp('headsetSos', corr);
      } else if (decide(corr, 'pttToggle', reason, '-')) {
        tapHeldBack = corr;
        await after(secondTapWithin);
        if (tapHeldBack !== corr) return;
        tapHeldBack = null;
        const ignored = whyIgnored();
        debug.note('deferred_sent', corr, { intent: 'pttToggle', sent: ignored ?? 'sent' });
        if (!ignored) await tellTheApp('pttToggle', corr);
      }
    },
  };

  wire.answer(channel, {
    startSession(notice) {
      if (!mayBegin()) return false;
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
      const { initialAction: kept } = service;
      service.initialAction = null;
      return kept && { action: kept.action, ageMs: Date.now() - kept.at };
    },
    consumePendingLeaveRequest() {
      const wasRequested = isLeaveRequested;
      isLeaveRequested = false;
      return wasRequested;
    },
  });
  return service;
}
