/*
 * Swaps `VoiceRouter.createTransport` for one that names the port of a mute UDP socket, so sound
 * sent there gets no reply. It registers its own clean-up, so call it inside a running test.
 */
import { createSocket } from 'node:dgram';
import { onTestFinished, vi } from 'vitest';
import { VoiceRouter } from '../server/voice/VoiceRouter.ts';

/** Until the end of the test, or `opens`, all sound is sent to a place that never answers. */
export async function firewallStops() {
  const firewall = createSocket('udp4');
  await new Promise<void>((bound) => firewall.bind(0, '127.0.0.1', bound));
  const { createTransport } = VoiceRouter.prototype;
  const transports = vi.spyOn(VoiceRouter.prototype, 'createTransport');
  transports.mockImplementation(async function (this: VoiceRouter) {
    const transport = await createTransport.call(this);
    const byUdp = transport.iceCandidates.filter(({ protocol }) => protocol === 'udp');
    return { ...transport, iceCandidates: byUdp.map((one) => ({ ...one, port: firewall.address().port })) };
  });
  onTestFinished(() => {
    transports.mockRestore();
    firewall.close();
  });
  return {
    opens: () => transports.mockRestore(),
    attempts: () => transports.mock.calls.length,
    nextKnock: () => new Promise((knocks) => firewall.once('message', knocks)),
  };
}
