/*
 * Lets tests run a real voice session with a scripted service and without sound. Requests that the
 * session sends end up in a fake socket, which notes them in the service's `sent` and takes the
 * answer from its `answers`. Whatever the service tells by itself goes to the socket opened last.
 * The session reads its name, channel and admission from a store in memory, which is filled before
 * the session is made. Media comes from real mediasoup devices on a fake handler, so transports go
 * through their states while nothing is sent.
 */
import { Device } from 'mediasoup-client';
import * as fakeParameters from 'mediasoup-client/fakeParameters';
import { FakeHandler } from 'mediasoup-client/handlers/FakeHandler';
import { Subject } from 'rxjs';
import { vi } from 'vitest';
import type { ConnectivityKind } from '../../network/Connectivity.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { SocketRepositoryImpl } from '../SocketRepositoryImpl.ts';
import { noSessionHooks } from './noSessionHooks.fixture.ts';
import { SessionEvents } from './SessionEvents.ts';
import type { SignalingSocket } from './SignalingSocket.ts';
import { VoiceSession } from './VoiceSession.ts';

type Answer = (payload: Readonly<Record<string, unknown>>) => unknown;
type Acknowledge = (answer?: unknown) => void;

/** In place of an answer: the test gives one later, or never. */
export const silence = Symbol('silence');

class FakeSocket implements SignalingSocket {
  id: string | undefined;
  connected = false;
  private isWanted = false;
  private readonly service: FakeVoiceService;
  private readonly listeners: [event: string, listener: (payload?: unknown) => void][] = [];

  constructor(service: FakeVoiceService) {
    this.service = service;
  }

  on(event: string, listener: (payload?: unknown) => void): void {
    // Listeners stay in the order in which they were added, and adding one twice makes it hear
    // twice.
    this.listeners.push([event, listener]);
  }

  off(): void {
    this.listeners.length = 0;
  }

  connect(): void {
    this.isWanted = true;
    // The outcome comes after `connect` has returned. Whoever calls `disconnect` before that hears
    // neither success nor refusal.
    queueMicrotask(() => {
      if (!this.isWanted) return;
      const refusal = this.service.refuses();
      // The attempt stays open: a test settles it with `isLetIn`, which does nothing once the
      // socket was disconnected.
      if (refusal === silence) return;
      if (refusal !== undefined) return this.hear('connect_error', refusal);
      this.isLetIn();
    });
  }

  isLetIn(): void {
    if (!this.isWanted) return;
    this.connected = true;
    // The service lists a socket before handing it out, so the first is `socket-1` and the next
    // `socket-2`. One that connects again while it is still the latest keeps its id.
    this.id = `socket-${this.service.sockets.length}`;
    this.hear('connect');
  }

  disconnect(): void {
    this.isWanted = false;
    this.connected = false;
  }

  emit(event: string, payload: Readonly<Record<string, unknown>>, acknowledge: Acknowledge = () => {}): void {
    // Noted before it is answered, so requests that are never answered are found in `sent` too.
    this.service.sent.push([event, payload]);
    const answer = (this.service.answers[event] ?? (() => ({ ok: true })))(payload);
    // A held acknowledgement is called by the test itself, and then nothing checks whether the
    // socket is still connected.
    if (answer === silence) this.service.held.push(acknowledge);
    else void Promise.resolve(answer).then((said) => this.connected && acknowledge(said));
  }

  hear(event: string, payload?: unknown): void {
    // Goes through a copy, because a listener may call `off` or `on` while it is being told. Those
    // already in the copy still hear this event.
    for (const [name, listener] of [...this.listeners]) if (name === event) listener(payload);
  }
}

/** For tests: a voice service that says what the test wants to hear. Left alone, it lets everybody in. */
export class FakeVoiceService {
  readonly sockets: FakeSocket[] = [];
  /** When each connection was asked for, and with which admission. */
  readonly connects: { at: number; address: string; token: string }[] = [];
  readonly sent: [event: string, payload: Readonly<Record<string, unknown>>][] = [];
  readonly held: Acknowledge[] = [];
  /**
   * Undefined lets the socket in, `silence` leaves it waiting, and anything else becomes the
   * payload of `connect_error`.
   */
  refuses: () => unknown = () => undefined;
  /**
   * A test may replace or add single entries. An event without one is acknowledged with `ok:
   * true`.
   */
  answers: Record<string, Answer> = {
    'ptt-join-request': ({ room }) => {
      // Queued before the acknowledgement is, so the session hears `joined-room` first, though
      // only after its `emit` has returned.
      queueMicrotask(() => this.letIn(room));
      return { ok: true };
    },
    'ptt-create-producer': () => ({ id: crypto.randomUUID() }),
  };

  /**
   * An arrow function, since it is handed to the session detached from this object.
   */
  readonly openSocket: VoiceSession['openSocket'] = async ({ origin, path }, token) => {
    const socket = new FakeSocket(this);
    this.sockets.push(socket);
    this.connects.push({ at: Date.now(), address: origin + path, token });
    return socket;
  };

  letIn(room: unknown, more: object = {}): void {
    // `more` comes last in the payload, so a test can replace any field, for instance to have
    // peers there already.
    this.tell('joined-room', {
      room,
      routerRtpCapabilities: fakeParameters.generateRouterRtpCapabilities(),
      sendTransportOptions: fakeParameters.generateTransportRemoteParameters(),
      recvTransportOptions: fakeParameters.generateTransportRemoteParameters(),
      existingPeers: [],
      existingProducers: [],
      ...more,
    });
  }

  tell(event: string, payload?: unknown): void {
    // Earlier sockets hear nothing more from the service. Before the first one is opened, this
    // does nothing.
    this.sockets.at(-1)?.hear(event, payload);
  }

  breakConnection(): void {
    // Comes before the news, so that listeners already find `connected` false when they hear of
    // the break.
    this.sockets.at(-1)?.disconnect();
    this.tell('disconnect', 'transport close');
  }

  /** What was asked for so far, of one kind. */
  all(event: string): Readonly<Record<string, unknown>>[] {
    return this.sent.filter(([name]) => name === event).map(([, payload]) => payload);
  }
}

export const admissionToken = 'cvrtc_secret';

/** A session of somebody who may do everything, with an admission for the channel "harbour". */
export async function sessionInTest() {
  const store = await memoryPrefs();
  await store.setStringValue('active_server_id', 'local_mock');
  await store.setStringValue('display_name', 'Kim');
  await store.setStringValue('active_channel_id', 'harbour');
  await admit(store, 'harbour');

  const service = new FakeVoiceService();
  const connectivity = new Subject<ConnectivityKind>();
  // A spy around the default, so that tests can see which actions were recorded.
  const hooks = { ...noSessionHooks, recordAction: vi.fn(noSessionHooks.recordAction) };
  const liveState = { handle: vi.fn(() => true), lineOpened: vi.fn(), refillNeeded: vi.fn() };
  const { openSocket } = service;
  const events = new SessionEvents();
  const session = new VoiceSession(store, events, { hooks, liveState, openSocket, connectivity });
  session.network.watchNetworkTransitions();
  // Must come before anything joins, or the session would ask for a real device.
  silenceMedia(session);
  const traced: Readonly<Record<string, unknown>>[] = [];
  VoiceTrace.handOnTo((_what, event) => traced.push(event));
  // Asking for admission succeeds and stores a fresh one for whichever channel was named.
  const requestAdmission = vi.fn((channel: string) => admit(store, channel));
  session.owner.rtcAdmissionRequester = requestAdmission;
  return { store, service, connectivity, hooks, liveState, events, session, requestAdmission, traced };
}

/** The same session once it is on that channel. */
export async function sessionOnAChannel() {
  const all = await sessionInTest();
  await all.session.connection.connect();
  await all.session.joining.joinRoom('harbour', 'Kim');
  // Needs fake timers, which the test has to turn on beforehand. The second that passes lets the
  // setup after the join finish.
  await vi.advanceTimersByTimeAsync(1000);
  return all;
}

/** Real transports, over which nothing goes: Node has no WebRTC. They connect by themselves, or by the test. */
export function silenceMedia(session: VoiceSession, { connects = true } = {}): void {
  vi.spyOn(session, 'newDevice').mockImplementation(silentDevice(connects));
}

export function silentDevice(connects = true): () => Promise<Device> {
  const handlerFactory = FakeHandler.createFactory(fakeParameters);
  return async () => {
    const device = new Device({ handlerFactory });
    device.observer.on('newtransport', (transport) =>
      transport.on('connectionstatechange', (state) => {
        const { handler } = transport;
        // With `connects` false, a transport stays at `connecting` until the test moves its
        // handler on.
        if (!connects || state !== 'connecting' || !(handler instanceof FakeHandler)) return;
        queueMicrotask(() => handler.setConnectionState('connected'));
      }),
    );
    return device;
  };
}

/** The whole talk channel, over such transports. */
export class SilentChannel extends SocketRepositoryImpl {
  constructor(...[store, remote, surroundings]: ConstructorParameters<typeof SocketRepositoryImpl>) {
    // The surroundings come last, so a test may still bring its own `newDevice`.
    super(store, remote, { newDevice: silentDevice(), ...surroundings });
  }

  /** This person's voice is let through. */
  get isHeard(): boolean {
    return this.session.stay.microphone.wantsToBeHeard;
  }
}

export async function admit(
  store: VoiceSession['store'],
  channel: string,
  { url = 'wss://voice.example/rtc/signaling', lasts = 300_000 } = {},
): Promise<void> {
  await store.setSecureStringValue('rtc_admission_token', admissionToken);
  await store.setSecureStringValue('rtc_admission_channel_id', channel);
  await store.setSecureStringValue('rtc_admission_signaling_url', url);
  // Counted from the present clock, fake or real: 300_000 makes it last five minutes, and a
  // negative `lasts` stores one that has already run out.
  await store.setSecureStringValue('rtc_admission_expires_at', new Date(Date.now() + lasts).toISOString());
}
