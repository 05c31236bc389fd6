import { io, type Socket } from 'socket.io-client';
import { expect, vi } from 'vitest';
import { readObject } from '../../src/host/readers.ts';
import { AppInTest } from '../account/AppInTest.fixture.ts';
import type { PracticeServer } from '../PracticeServer.ts';

type Payload = Record<string, unknown>;

const opus = { mimeType: 'audio/opus', payloadType: 111, clockRate: 48_000, channels: 2 };
const vp8 = { mimeType: 'video/VP8', payloadType: 96, clockRate: 90_000 };

/** What another program than the app may send, and how it names it. */
interface Program {
  readonly kind?: 'audio' | 'video';
  readonly cname?: string;
}

/** For tests: somebody's app as far as the voice service sees it. It remembers whatever it hears. */
export class MemberInTest {
  readonly socket: Socket;
  readonly room: string;
  /** Stays known after the connection is gone. */
  id = '';
  /** What the channel told when it was joined. */
  welcome: Payload = {};
  private heard: { event: string; payload: Payload }[] = [];

  constructor(server: PracticeServer, room: string, rtc_admission_token: string) {
    this.room = room;
    this.socket = io(server.origin, {
      path: '/rtc/signaling',
      transports: ['websocket'],
      forceNew: true,
      reconnection: false,
      agent: server.agent as never,
      auth: { rtc_admission_token },
    });
    this.socket.on('connect', () => {
      this.id = this.socket.id ?? '';
    });
    this.socket.onAny((event, payload) => this.heard.push({ event, payload }));
  }

  /** Signs in on a device of their own and connects. */
  static async connect(server: PracticeServer, handle: string, room = '11'): Promise<MemberInTest> {
    const member = new MemberInTest(server, room, await admissionFor(server, handle, room));
    expect(await member.refusal()).toBeNull();
    return member;
  }

  /** The code with which the service refuses the connection. */
  refusal(): Promise<string | null> {
    return new Promise((resolve) => {
      this.socket
        .once('connect', () => resolve(null))
        .once('connect_error', ({ message }) => resolve(message));
    });
  }

  /** Is on the channel when this is through. */
  static async join(server: PracticeServer, handle: string, room = '11'): Promise<MemberInTest> {
    const member = await MemberInTest.connect(server, handle, room);
    await member.ask('ptt-join-request', { name: handle });
    member.welcome = await member.hears('joined-room', 30_000);
    return member;
  }

  /** Opens a stream, without anything in it. */
  async speak(ssrc = 1111, { kind = 'audio', cname }: Program = {}): Promise<string> {
    const { id } = await this.ask('ptt-create-producer', {
      transportId: transportIn(this.welcome.sendTransportOptions),
      kind,
      rtpParameters: { codecs: [kind === 'audio' ? opus : vp8], encodings: [{ ssrc }], rtcp: { cname } },
    });
    return id;
  }

  listen(producerId: string) {
    return this.ask('ptt-create-consumer', {
      producerId,
      transportId: transportIn(this.welcome.recvTransportOptions),
      rtpCapabilities: this.welcome.routerRtpCapabilities,
    });
  }

  ask(event: string, payload: Payload = {}) {
    return this.socket.timeout(9000).emitWithAck(event, { room: this.room, ...payload });
  }

  /** The first such event that was not yet asked for; those before it are forgotten. */
  hears(event: string, within = 9000): Promise<Payload> {
    return vi.waitFor(() => {
      const at = this.heard.findIndex((one) => one.event === event);
      const [found] = this.heard.slice(at, at + 1);
      if (at < 0 || !found) throw new Error(`${event} has not come. There were: ${this.events}`);
      this.heard.splice(0, at + 1);
      return found.payload;
    }, within);
  }

  forget(): void {
    this.heard = [];
  }

  get events(): string[] {
    return this.heard.map(({ event }) => event);
  }
}

const transportIn = (options: unknown) => readObject(options)?.id;

export async function admissionFor(server: PracticeServer, handle: string, channel: string) {
  const app = new AppInTest(server);
  await app.signIn(handle);
  const operation = channel === 'presence' ? channel : 'push_to_talk';
  const requested_scope = { channel_id: channel, operation, media_intent: operation };
  const { data } = await app.ask('/rtc/admission', { requested_scope });
  return data.rtc_admission_token;
}
