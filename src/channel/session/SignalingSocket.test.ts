/*
 * Opens real connections to a local server that accepts them but never answers, and checks that an
 * abandoned attempt is closed.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { type SignalingSocket, signalingSockets } from './SignalingSocket.ts';

it.each([
  ['it got no answer in time', 50, () => {}],
  ['nobody wants it any more', 20_000, (socket: SignalingSocket) => socket.disconnect()],
])('leaves no attempt behind once %s: it would hold up all later ones', async (_why, timeout, giveUp) => {
  // Without reading, the server would not notice the other side closing.
  const deadSpot = createServer((attempt) => attempt.resume()).listen(0, '127.0.0.1');
  onTestFinished(() => void deadSpot.close());
  await once(deadSpot, 'listening');
  const { port } = deadSpot.address() as AddressInfo;
  const open = signalingSockets({ timeout });
  const socket = await open({ origin: `http://127.0.0.1:${port}`, path: '/rtc/signaling' }, 'token');
  socket.connect();
  const [attempt]: Socket[] = await once(deadSpot, 'connection');
  giveUp(socket);
  await vi.waitFor(() => expect(attempt?.destroyed).toBe(true), 5_000);
});
