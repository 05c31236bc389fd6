/*
 * Replaces the browser's microphone, audio players, peer connections and permissions by fakes, and
 * builds a session whose service carries voices. `microphoneInTest` registers hooks that install
 * the fakes before a test and remove them after it; `voiceInTest` adds a clock that stands still
 * until `pass` moves it. `voiceSession` connects a session on top of that, and its `join` brings
 * the person onto a channel. That `join` lets a second pass, so it needs the fake clock.
 */
import * as fakeParameters from 'mediasoup-client/fakeParameters';
import { FakeHandler } from 'mediasoup-client/handlers/FakeHandler';
import type { ConnectionState, Transport } from 'mediasoup-client/types';
import { afterEach, beforeEach, vi } from 'vitest';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import type { PermissionStatus } from '../../host/channels/permissionsChannel.ts';
import { sessionInTest, silenceMedia } from '../session/SessionInTest.fixture.ts';
import { FakePeerConnection } from './FakePeerConnection.fixture.ts';

/** A microphone's track, or a voice's. Nothing sounds here. */
class FakeTrack extends EventTarget {
  readonly kind = 'audio';
  readonly id = crypto.randomUUID();
  readonly label: string;
  readyState = 'live';
  enabled = true;
  muted = false;

  constructor(label = 'Default') {
    super();
    this.label = label;
  }

  /**
   * A label that starts with 'Default' has the id 'default', and another label is its own id. A
   * track labelled 'Headset' reports 'Headset', so a test changes the device by changing
   * `preferred.label`.
   */
  getSettings = () => ({ deviceId: this.label.startsWith('Default') ? 'default' : this.label });

  /**
   * Tells no listener, as in a browser, where 'ended' is not sent for a track that the page stops
   * itself.
   */
  stop(): void {
    this.readyState = 'ended';
  }

  /** Ends without anybody here having stopped it. */
  unplug(): void {
    this.stop();
    this.dispatchEvent(new Event('ended'));
  }

  /** On the headset, or by the computer. */
  mute(muted = true): void {
    // Set before the event goes out, so that a listener who reads `muted` finds the new value.
    this.muted = muted;
    this.dispatchEvent(new Event(muted ? 'mute' : 'unmute'));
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
   * Shared by all players, and therefore cleared before each test. A player enters it when it is
   * given a source, not when it plays, and leaves it by `pause` or by losing the source.
   */
  static playing = new Set<FakeAudio>();
  volume = 1;
  muted = false;
  /** While it was not muted. */
  hasSounded = false;
  private source: unknown = null;

  set srcObject(source: unknown) {
    this.source = source;
    if (source) FakeAudio.playing.add(this);
    else FakeAudio.playing.delete(this);
  }

  get srcObject(): unknown {
    return this.source;
  }

  async play(): Promise<void> {
    // Stays true once it is: a later `play` while muted takes nothing back.
    this.hasSounded ||= !this.muted;
  }
  pause(): void {
    FakeAudio.playing.delete(this);
  }
  async setSinkId(): Promise<void> {}
}

/**
 * The async form also lets promises go on between the timers, so a chain of timers and awaits gets
 * through within one call.
 */
export const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

/** For a test file: time that only passes by `pass`, and a device whose microphone nobody has forbidden. */
export function voiceInTest() {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());
  return microphoneInTest();
}

/** The device alone, for tests that keep their own time. */
export function microphoneInTest() {
  const microphones: FakeTrack[] = [];
  /** The one that the computer prefers. */
  const preferred = { label: 'Default' };
  // Each call makes a new live track and keeps it in `microphones`, so the length of that list
  // tells how often a microphone was opened, and `openMicrophones` how many still run.
  const getUserMedia = vi.fn(async () => {
    const track = new FakeTrack(preferred.label);
    microphones.push(track);
    return new FakeStream([track]);
  });
  const enumerateDevices = async () => [{ kind: 'audioinput', deviceId: 'default', ...preferred }];
  const status = vi.fn(async (): Promise<PermissionStatus> => 'granted');
  beforeEach(() => {
    vi.spyOn(console, 'debug').mockReturnValue();
    vi.stubGlobal('Audio', FakeAudio);
    vi.stubGlobal('MediaStream', FakeStream);
    vi.stubGlobal('RTCPeerConnection', FakePeerConnection);
    vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, enumerateDevices } });
    // The question and the request share one mock: a test that changes `status` changes both
    // answers.
    vi.spyOn(PlatformPermissions, 'status').mockImplementation(status);
    vi.spyOn(PlatformPermissions, 'request').mockImplementation(status);
    FakeAudio.playing.clear();
    // Emptied in place, because the tests hold this very array.
    microphones.length = 0;
    // Drops what an earlier test made these two answer, and their recorded calls.
    for (const fake of [getUserMedia, status]) fake.mockReset();
  });
  afterEach(() => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });
  const openMicrophones = () => microphones.filter(({ readyState }) => readyState === 'live').length;
  return { microphones, preferred, openMicrophones, getUserMedia, status };
}

/** What becomes of a transport on the network. */
export function becomes({ handler }: Transport, state: ConnectionState): void {
  // The state can be set from outside only on mediasoup's fake handler; with another one nothing
  // happens.
  if (handler instanceof FakeHandler) handler.setConnectionState(state);
}

/** A session whose service takes and gives voices. */
export async function voiceSession() {
  const all = await sessionInTest();
  const { service, session } = all;
  silenceMedia(session, { connects: false });
  let producers = 0;
  Object.assign(service.answers, {
    'ptt-connect-transport': ({ transportId }: { transportId: string }) => {
      const { sendTransport, recvTransport } = session.stay.state;
      // An id that is not the sending transport's is taken for the receiving one's. The change to
      // 'connected' waits for a microtask, so that it follows the answer to the request.
      const transport = transportId === sendTransport?.id ? sendTransport : recvTransport;
      queueMicrotask(() => transport && becomes(transport, 'connected'));
      return { result: true };
    },
    'ptt-create-producer': () => ({ id: `mine-${++producers}` }),
    'ptt-create-consumer': ({ producerId }: { producerId: string }) => {
      // mediasoup-client checks these parameters before it consumes, so they come from its own
      // generator. The producer's id is that of the request, which lets tests tell the voices
      // apart.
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
      // Every link has to hold: a producer that is neither closed nor paused, and a track that is
      // enabled. Without a producer or a stream nobody is heard.
      const { producer, localStream } = session.stay.state;
      const [track] = localStream?.getAudioTracks() ?? [];
      return !!producer && !producer.closed && !producer.paused && !!track?.enabled;
    },
    async join(more: object = {}) {
      // Set anew with each `join`, so that a second channel can have other peers and producers
      // than the first.
      service.answers['ptt-join-request'] = ({ room }) => {
        queueMicrotask(() => service.letIn(room, more));
        return { ok: true };
      };
      await session.joining.joinRoom('harbour', 'Kim');
      await pass(1);
    },
  };
}
