/*
 * Replaces the browser's sound, microphone and clock, and builds a session whose service gives and
 * takes voices. `voiceInTest` has to run before `voiceSession`, because `join` moves the fake
 * clock. From then on a test reads what happened from the list of microphones, from
 * `FakeAudio.playing` and from `isHeard`, and changes the state of a transport with `becomes`.
 */
import * as fakeParameters from 'mediasoup-client/fakeParameters';
import { FakeHandler } from 'mediasoup-client/handlers/FakeHandler';
import type { ConnectionState, Transport } from 'mediasoup-client/types';
import { vi } from 'vitest';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { sessionInTest } from '../../channel/session/SessionInTest.ts';

/** A microphone's track, or a voice's. Nothing sounds here. */
class FakeTrack extends EventTarget {
  readonly kind = 'audio';
  readonly id = crypto.randomUUID();
  readyState = 'live';
  enabled = true;

  /**
   * Like a browser's track, it fires no `ended` event when the page itself stops it.
   */
  stop(): void {
    this.readyState = 'ended';
  }
}

class FakeStream {
  private readonly tracks: readonly FakeTrack[];

  constructor(tracks: readonly FakeTrack[]) {
    this.tracks = tracks;
  }

  getTracks = () => this.tracks;
  getAudioTracks = () => this.tracks;
}

/** What plays a voice. */
export class FakeAudio {
  /**
   * Shared by all elements, so `voiceInTest` has to empty it; otherwise voices of an earlier test
   * would be counted.
   */
  static playing = new Set<FakeAudio>();
  volume = 1;
  private source: unknown = null;

  /**
   * An element counts as playing for as long as it has a source, whether or not `play` was called.
   * Setting a second source counts it once.
   */
  set srcObject(source: unknown) {
    this.source = source;
    if (source) FakeAudio.playing.add(this);
    else FakeAudio.playing.delete(this);
  }

  get srcObject(): unknown {
    return this.source;
  }

  /**
   * Never refuses, so no voice here has to wait for a touch.
   */
  async play(): Promise<void> {}
  async setSinkId(): Promise<void> {}
}

/**
 * `pass(0.3)` moves the clock by 300 ms. The async form also lets promises settle between timers.
 */
export const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

/** To be called before each test. What it sets up has to be undone: `vi.unstubAllGlobals()`, `vi.restoreAllMocks()`. */
export function voiceInTest() {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  FakeAudio.playing.clear();
  vi.stubGlobal('Audio', FakeAudio);
  vi.stubGlobal('MediaStream', FakeStream);
  // Keeps each track ever opened, so a test can find one that was left live.
  const microphones: FakeTrack[] = [];
  const getUserMedia = vi.fn(async () => {
    const track = new FakeTrack();
    microphones.push(track);
    return new FakeStream([track]);
  });
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  const status = vi.spyOn(PlatformPermissions, 'status').mockResolvedValue('granted');
  // Asks the other spy, so a test that changes `status` changes the answer to a request too.
  vi.spyOn(PlatformPermissions, 'request').mockImplementation(() => status('microphone'));
  return { microphones, getUserMedia, status };
}

/** What becomes of a transport on the network. */
export function becomes({ handler }: Transport, state: ConnectionState): void {
  // Only the fake handler can be told its state; with another one nothing happens.
  if (handler instanceof FakeHandler) handler.setConnectionState(state);
}

/** A session whose service takes and gives voices. */
export async function voiceSession() {
  const all = await sessionInTest();
  const { service, session } = all;
  let producers = 0;
  Object.assign(service.answers, {
    'ptt-connect-transport': ({ transportId }: { transportId: string }) => {
      const { sendTransport, recvTransport } = session.state;
      // An id that is not the sending transport's is taken for the receiving one's.
      const transport = transportId === sendTransport?.id ? sendTransport : recvTransport;
      // Put off until this answer has been returned; by then there may be no transport to connect.
      queueMicrotask(() => transport && becomes(transport, 'connected'));
      return { result: true };
    },
    'ptt-create-producer': () => ({ id: `mine-${++producers}` }),
    'ptt-create-consumer': ({ producerId }: { producerId: string }) => {
      const { id, rtpParameters } = fakeParameters.generateConsumerRemoteParameters({
        codecMimeType: 'audio/opus',
      });
      return { id, producerId, rtpParameters };
    },
  });
  await session.connection.connect();
  return {
    ...all,
    /** Whether anybody could hear this person now. */
    isHeard: () => {
      const { producer, localStream } = session.state;
      const [track] = localStream?.getAudioTracks() ?? [];
      // All of it is needed: a paused producer or a disabled track carries nothing to the others.
      return !!producer && !producer.closed && !producer.paused && !!track?.enabled;
    },
    async join(more: object = {}) {
      service.answers['ptt-join-request'] = ({ room }) => {
        // Queued, so that the request is answered before the service lets the person in.
        queueMicrotask(() => service.letIn(room, more));
        return { ok: true };
      };
      await session.joining.joinRoom('harbour', 'Kim');
      await pass(1);
    },
  };
}
