import type { ManagerOptions, Socket } from 'socket.io-client';
import { ago } from '../../host/ago.ts';

/** A service pings more often than that. */
const longestSilence = 45_000;
const answersWithin = 5_000;

/** What the session needs of a Socket.IO connection. */
export interface SignalingSocket {
  readonly id?: string | undefined;
  readonly connected: boolean;
  on(event: string, listener: (payload?: unknown) => void): unknown;
  off(): unknown;
  emit(event: string, payload: unknown, acknowledge?: (answer?: unknown) => void): unknown;
  connect(): unknown;
  disconnect(): unknown;
}

export interface SignalingAddress {
  /** Scheme, host and port. */
  readonly origin: string;
  readonly path: string;
}

/** Makes a socket that connects when it is told to. */
export type OpenSocket = (address: SignalingAddress, admissionToken: string) => Promise<SignalingSocket>;

/** The port is always written out: a server may listen on another one for plain addresses. */
export function signalingAddress(signalingUrl: string): SignalingAddress {
  const { protocol, hostname, port, pathname } = new URL(signalingUrl);
  const usualPort = protocol === 'wss:' || protocol === 'https:' ? 443 : 80;
  return {
    origin: `${protocol}//${hostname}:${port || usualPort}`,
    path: pathname === '/' ? '/rtc/signaling' : pathname,
  };
}

/**
 * The client is only fetched when somebody joins a channel. It never reconnects by itself: the session does. What a
 * connection from Node needs besides, its caller adds.
 */
export function signalingSockets(more: Partial<ManagerOptions> = {}): OpenSocket {
  return async ({ origin, path }, admissionToken) => {
    const { io } = await import('socket.io-client');
    const isPage = 'Worker' in globalThis;
    const socket = io(origin, {
      transports: isPage ? [(await import('./SocketInAWorker.ts')).SocketInAWorker] : ['websocket'],
      path,
      forceNew: true,
      autoConnect: false,
      reconnection: false,
      timeout: 10_000,
      auth: { rtc_admission_token: admissionToken },
      ...more,
    });
    leavesNoAttemptBehind(socket);
    outlastsAChangeOfTheClock(socket);
    return socket;
  };
}

/**
 * The client lets an attempt go on that it has given up. A browser makes one at a time to an address, so after a dead spot
 * all later ones would wait for it, often for more than a minute.
 */
function leavesNoAttemptBehind({ io }: Socket): void {
  const end = () => {
    // One that got through ends by itself, after what was said last.
    if (!io.engine.id) io.engine.transport.close();
  };
  io.on('error', end);
  io.on('close', end);
}

/**
 * When the clock jumps, the client would drop the connection at the next word: the device may have slept, and the
 * service have given it up. But somebody may only have set the clock, in the middle of a talk. The answer tells.
 */
function outlastsAChangeOfTheClock({ io }: Socket): void {
  io.on('open', () => {
    const { engine } = io;
    let heardAt = Date.now();
    let inDoubt: ReturnType<typeof setTimeout> | undefined;
    const noDoubt = () => {
      clearTimeout(inDoubt);
      inDoubt = undefined;
    };
    engine.on('packet', () => {
      heardAt = Date.now();
      noDoubt();
    });
    engine.on('close', noDoubt);
    engine._hasPingExpired = () => {
      if (ago(heardAt) > longestSilence) inDoubt ??= setTimeout(() => engine.close(), answersWithin);
      return false;
    };
  });
}
