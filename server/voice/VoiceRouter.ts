import type {
  Consumer,
  DtlsParameters,
  MediaKind,
  Producer,
  Router,
  RtpCapabilities,
  RtpParameters,
  WebRtcTransport,
} from 'mediasoup/types';

/** Somebody's sound on its way to one listener. */
interface Ear {
  consumer: Consumer;
  producerId: string;
  /** The transports that it comes and goes by. */
  from: string;
  to: string;
}

/** One room's sound: takes in what a member sends and passes it on to the others. */
export class VoiceRouter {
  private readonly router: Router;
  private readonly transports = new Map<string, WebRtcTransport>();
  /** With the transports that they came by. */
  private readonly producers = new Map<string, { producer: Producer; from: string }>();
  private readonly ears = new Set<Ear>();
  /** The one transport by which others may hear a transport's sound. */
  private readonly whispers = new Map<string, string>();

  constructor(router: Router) {
    this.router = router;
  }

  get rtpCapabilities(): RtpCapabilities {
    return this.router.rtpCapabilities;
  }

  /** Called if the program that carries the sound falls over. */
  onLost(then: () => void): void {
    this.router.once('workerclose', then);
  }

  /** One way of one member, in or out. Gives what their side needs to build its end. */
  async createTransport() {
    const transport = await this.router.createWebRtcTransport({
      listenInfos: [
        { protocol: 'udp', ip: '127.0.0.1' },
        { protocol: 'tcp', ip: '127.0.0.1' },
      ],
      preferUdp: true,
    });
    const { id, iceParameters, iceCandidates, dtlsParameters } = transport;
    this.transports.set(id, transport);
    transport.observer.once('close', () => {
      this.transports.delete(id);
      this.whispers.delete(id);
    });
    return { id, iceParameters, iceCandidates, dtlsParameters };
  }

  async connect(transportId: string, dtlsParameters: DtlsParameters): Promise<void> {
    await this.transport(transportId).connect({ dtlsParameters });
  }

  /** Gives the id by which the others can ask for this sound. */
  async produce(transportId: string, kind: MediaKind, rtpParameters: RtpParameters): Promise<string> {
    const producer = await this.transport(transportId).produce({ kind, rtpParameters });
    this.producers.set(producer.id, { producer, from: transportId });
    producer.observer.once('close', () => this.producers.delete(producer.id));
    return producer.id;
  }

  canBeHeard(producerId: string): boolean {
    return this.producers.has(producerId);
  }

  /** The sound runs at once: the app has no word to start it with. */
  async consume(transportId: string, producerId: string, rtpCapabilities: RtpCapabilities) {
    const from = this.producers.get(producerId)?.from ?? '';
    const consumer = await this.transport(transportId).consume({ producerId, rtpCapabilities, paused: true });
    const ear = { consumer, producerId, from, to: transportId };
    this.ears.add(ear);
    consumer.observer.once('close', () => this.ears.delete(ear));
    await this.openOrShut(ear);
    return { id: consumer.id, producerId, kind: consumer.kind, rtpParameters: consumer.rtpParameters };
  }

  /** Lets one other transport alone carry what comes by this one, none with an empty id, or again all of them. */
  async whisper(from: string, to: string | null): Promise<void> {
    if (to === (this.whispers.get(from) ?? null)) return;
    if (to === null) this.whispers.delete(from);
    else this.whispers.set(from, to);
    await Promise.all([...this.ears].filter((ear) => ear.from === from).map((ear) => this.openOrShut(ear)));
  }

  closeProducer(producerId: string): void {
    this.producers.get(producerId)?.producer.close();
  }

  /** The streams that go out by this transport. */
  heardBy(transportId: string): string[] {
    return [...this.ears].filter(({ to }) => to === transportId).map(({ producerId }) => producerId);
  }

  stopListening(transportId: string, producerId: string): void {
    for (const ear of this.ears) {
      if (ear.to === transportId && ear.producerId === producerId) ear.consumer.close();
    }
  }

  /** Ends whatever ran over it as well. */
  closeTransport(transportId: string): void {
    this.transports.get(transportId)?.close();
  }

  close(): void {
    this.router.close();
  }

  private async openOrShut({ consumer, from, to }: Ear): Promise<void> {
    const mayHear = (this.whispers.get(from) ?? to) === to;
    await (mayHear ? consumer.resume() : consumer.pause()).catch((error) => {
      if (!consumer.closed) throw error;
    });
  }

  private transport(id: string): WebRtcTransport {
    const transport = this.transports.get(id);
    if (!transport) throw new Error(`The room has no transport ${id}.`);
    return transport;
  }
}
