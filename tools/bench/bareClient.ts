import { Device } from 'mediasoup-client';
import { io } from 'socket.io-client';

/** The libraries alone on a talk channel or a call: what talking costs without anything that the app does besides. */
window.joinBare = async (room, rtc_admission_token, isCall) => {
  const socket = io({ path: '/rtc/signaling', transports: ['websocket'], auth: { rtc_admission_token } });
  // The app connects while it rings, so its time begins here as well.
  socket.once('connect', () => (window.talk.answered = performance.now()));
  const ask = (event: string, payload: object) => socket.emitWithAck(event, { room, ...payload });
  // The server is our own: what it says is taken as it comes.
  const joined = new Promise<Awaited<ReturnType<typeof ask>>>((resolve) =>
    socket.once('joined-room', resolve),
  );
  await ask('ptt-join-request', { name: 'bare' });
  const { routerRtpCapabilities, sendTransportOptions, recvTransportOptions, existingProducers } =
    await joined;
  const device = await Device.factory();
  await device.load({ routerRtpCapabilities });
  const send = device.createSendTransport(sendTransportOptions);
  const receive = device.createRecvTransport(recvTransportOptions);
  for (const transport of [send, receive]) {
    transport.on('connect', ({ dtlsParameters }, done, failed) => {
      ask('ptt-connect-transport', { transportId: transport.id, dtlsParameters }).then(done, failed);
    });
  }
  send.on('produce', ({ kind, rtpParameters }, done, failed) => {
    ask('ptt-create-producer', { transportId: send.id, kind, rtpParameters }).then(done, failed);
  });

  const listen = async (producerId: string) => {
    const { recvRtpCapabilities: rtpCapabilities } = device;
    const wanted = { transportId: receive.id, producerId, rtpCapabilities };
    const { track } = await receive.consume(await ask('ptt-create-consumer', wanted));
    const player = new Audio();
    player.srcObject = new MediaStream([track]);
    await player.play();
  };
  socket.on('ptt-new-producer', ({ producerId }) => listen(producerId));
  for (const { producer } of existingProducers) await listen(producer);

  const [track] = (await navigator.mediaDevices.getUserMedia({ audio: true })).getAudioTracks();
  if (!track) throw new Error('There is no microphone.');
  const { rtpSender } = await send.produce({ track });
  if (isCall) return;
  if (!rtpSender) throw new Error('Nothing sends the voice.');
  // Not `pause`, which goes on sending silence: the first word would queue behind it in the listener's jitter buffer.
  const letThrough = (isHeard: boolean) => rtpSender.replaceTrack(isHeard ? track : null);
  await letThrough(false);

  const button = Object.assign(document.createElement('button'), { textContent: 'Push to talk' });
  document.body.replaceChildren(button);
  // While a finger might be about to scroll, browsers hold back what comes from the network, for up to 100 ms.
  button.addEventListener('touchstart', (event) => event.preventDefault());
  button.addEventListener('pointerdown', async () => {
    button.style.background = 'skyblue';
    await ask('user-pushed-ptt-button', { request_id: 'bare' });
    void letThrough(true);
  });
  button.addEventListener('pointerup', async () => {
    button.style.background = '';
    void letThrough(false);
    await ask('user-released-ptt-button', { request_id: 'bare' });
    window.talk.released = performance.now();
  });
};

declare global {
  interface Window {
    joinBare(room: string, admission: string, isCall: boolean): Promise<void>;
  }
}
