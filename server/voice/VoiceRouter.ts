import type {
  DtlsParameters,
  Router,
  RtpCapabilities,
  RtpParameters,
  WebRtcTransport,
} from 'mediasoup/types';

/** One room's sound: takes in what a member sends and passes it on to the others. */
export class VoiceRouter {
  private readonly router: Router;
  private readonly transports = new Map<string, WebRtcTransport>();

  constructor(router: Router) {
    this.router = router;
  }

  get rtpCapabilities(): RtpCapabilities {
    return this.router.rtpCapabilities;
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
    transport.observer.once('close', () => this.transports.delete(id));
    return { id, iceParameters, iceCandidates, dtlsParameters };
  }

  async connect(transportId: string, dtlsParameters: DtlsParameters): Promise<void> {
    await this.transport(transportId).connect({ dtlsParameters });
  }

  /** Gives the id by which the others can ask for this sound. */
  async produce(transportId: string, rtpParameters: RtpParameters): Promise<string> {
    const producer = await this.transport(transportId).produce({ kind: 'audio', rtpParameters });
    return producer.id;
  }

  /** The sound runs at once: the app has no word to start it with. */
  async consume(transportId: string, producerId: string, rtpCapabilities: RtpCapabilities) {
    const { id, kind, rtpParameters } = await this.transport(transportId).consume({
      producerId,
      rtpCapabilities,
    });
    return { id, producerId, kind, rtpParameters };
  }

  /** Ends whatever ran over it as well. */
  closeTransport(transportId: string): void {
    this.transports.get(transportId)?.close();
  }

  close(): void {
    this.router.close();
  }

  private transport(id: string): WebRtcTransport {
    const transport = this.transports.get(id);
    if (!transport) throw new Error(`The room has no transport ${id}.`);
    return transport;
  }
}
