/*
 * Runs inside the browser page and connects its sound to a mediasoup router on the server. It has
 * no link to the server itself: each request goes through functions that the test exposes on the
 * window. Speaking sends the microphone and returns a producer id; listening takes that id, plays
 * the sound and only then sets up the two counters.
 */
import { Device } from 'mediasoup-client';
import type {
  DtlsParameters,
  RtpCapabilities,
  RtpParameters,
  Transport,
  TransportOptions,
} from 'mediasoup-client/types';

/** What voiceRouter.test.ts puts into the page: one room on the server, and the sound's way to it. */
declare global {
  interface Window {
    rtpCapabilities(): Promise<RtpCapabilities>;
    createTransport(): Promise<TransportOptions>;
    connect(transportId: string, dtlsParameters: DtlsParameters): Promise<void>;
    produce(transportId: string, rtpParameters: RtpParameters): Promise<string>;
    consume(
      transportId: string,
      producerId: string,
      rtpCapabilities: RtpCapabilities,
    ): Promise<{ id: string; producerId: string; kind: 'audio'; rtpParameters: RtpParameters }>;
    /**
     * From here on the functions are assigned by the code below, while those above are exposed by
     * the test.
     */
    speak(): Promise<string>;
    listen(producerId: string): Promise<void>;
    heard(): Promise<number>;
    packets(): Promise<number>;
  }
}

async function device(): Promise<Device> {
  const one = new Device();
  // A device has to know the router's capabilities before it can create any transport.
  await one.load({ routerRtpCapabilities: await window.rtpCapabilities() });
  return one;
}

function connected(transport: Transport): Transport {
  // mediasoup raises this when the transport is first used and waits for one of the two callbacks.
  // If neither came, producing or consuming would hang.
  transport.on('connect', ({ dtlsParameters }, done, failed) => {
    window.connect(transport.id, dtlsParameters).then(done, failed);
  });
  return transport;
}

window.speak = async () => {
  const transport = connected((await device()).createSendTransport(await window.createTransport()));
  // The id from the server has to be passed on, because it becomes the id of the producer that
  // speak returns.
  transport.on('produce', ({ rtpParameters }, done, failed) => {
    window.produce(transport.id, rtpParameters).then((id) => done({ id }), failed);
  });
  const [track] = (await navigator.mediaDevices.getUserMedia({ audio: true })).getAudioTracks();
  return (await transport.produce({ ...(track && { track }) })).id;
};

window.listen = async (producerId) => {
  const ears = await device();
  const transport = connected(ears.createRecvTransport(await window.createTransport()));
  // The capabilities come from the same device that made the transport, so the server picks an
  // encoding it can receive.
  const consumer = await transport.consume(
    await window.consume(transport.id, producerId, ears.recvRtpCapabilities),
  );
  // Sound that nobody plays is never decoded, and then has no energy.
  const player = new Audio();
  player.srcObject = new MediaStream([consumer.track]);
  await player.play();
  // Gives 0 as long as there is no report on incoming sound, so a reader can compare numbers from
  // the start.
  const counted = async (what: string) => {
    const stats = [...(await consumer.getStats()).values()];
    return stats.find((one) => one.type === 'inbound-rtp')?.[what] ?? 0;
  };
  window.heard = () => counted('totalAudioEnergy');
  window.packets = () => counted('packetsReceived');
};
