import { createSocket, type Socket as DatagramSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { IceCandidate } from 'mediasoup/types';
import type { Page } from 'playwright-core';
import type { PracticeServer } from '../server/PracticeServer.ts';

/** What becomes of the packets of a voice on their way. Web pages and messages arrive in any case, only later. */
interface Weather {
  /** The share that gets lost, from 0 to 1. */
  lost: number;
  /** How late the others come: some time between these, in milliseconds. */
  late: readonly [least: number, most: number];
}

export const goodWeather: Weather = { lost: 0, late: [0, 0] };
const loopback = '127.0.0.1';
/** It ends by itself, whatever becomes of whoever opened it. */
const lastsAtMost = 600_000;

/**
 * Somebody's line to the practice server, which can be made worse. All that they send and hear goes over it: the pages
 * of a browser context that has its `proxy`, and their sound to and from the router.
 */
export class Line {
  weather: Weather = goodWeather;

  private readonly target: number;
  private readonly proxyServer = createServer();
  private readonly ends = new Set<() => void>();
  /** What browsers hold of it. */
  private clients = new Set<Socket>();
  private network = {};
  private isDead = false;

  static async open(server: PracticeServer, handle: string): Promise<Line> {
    const line = new Line(Number(new URL(server.origin).port));
    const { signaling } = server;
    const { candidatesFor } = signaling;
    signaling.candidatesFor = async (person, candidates) =>
      person.handle === handle ? line.relayed(candidates) : candidatesFor(person, candidates);
    line.proxyServer.listen(0, loopback);
    await once(line.proxyServer, 'listening');
    return line;
  }

  private constructor(target: number) {
    this.target = target;
    this.proxyServer.on('connect', async (_request, client: Socket) => {
      client.on('error', () => {});
      // As TCP asks again and again.
      for (let pause = 1_000; this.isDead; pause *= 2) await wait(pause, undefined, { ref: false });
      if (!client.destroyed) this.carry(client);
    });
    setTimeout(() => this.close(), lastsAtMost).unref();
  }

  /** For a browser context. */
  get proxy() {
    const { port } = this.proxyServer.address() as AddressInfo;
    return { server: `http://${loopback}:${port}` };
  }

  /**
   * The phone leaves the Wi-Fi, and the server hears nothing of that. The browser tells the page, and drops what it had,
   * as on a computer: a real phone's requests go on waiting there.
   */
  async changeNetwork(page: Page): Promise<void> {
    this.network = {};
    for (const client of this.clients) client.destroy();
    await page.evaluate(() => {
      Object.defineProperty(navigator.connection, 'type', { value: 'cellular' });
      navigator.connection?.dispatchEvent(new Event('change'));
    });
  }

  /** A lift, or a cellar: nothing comes through, and nobody is told. Gives the way out. Older connections stay silent. */
  enterADeadSpot(): () => void {
    this.network = {};
    this.isDead = true;
    return () => {
      this.isDead = false;
    };
  }

  close(): void {
    // What is still on its way is lost.
    this.network = {};
    this.proxyServer.close();
    for (const end of this.ends) end();
    this.ends.clear();
  }

  private carry(client: Socket): void {
    const { network } = this;
    const server = connect(this.target, loopback, () => client.write('HTTP/1.1 200 OK\r\n\r\n'));
    this.clients.add(client);
    this.ends.add(() => server.destroy());
    this.ends.add(() => client.destroy());
    const pass = (from: Socket, to: Socket) => {
      let lastDue = 0;
      const underWay: (() => void)[] = [];
      // Nothing overtakes anything here, though of two timers the later one may be the first: each delivers the oldest.
      const inTurn = (deliver: () => void) => {
        underWay.push(deliver);
        lastDue = Math.max(lastDue, performance.now() + delayIn(this.weather));
        const delay = Math.max(lastDue - performance.now(), 0);
        setTimeout(() => {
          const oldest = underWay.shift();
          if (network === this.network) oldest?.();
        }, delay);
      };
      from.on('data', (chunk) => inTurn(() => to.write(chunk)));
      from.on('close', () => inTurn(() => to.destroy()));
      from.on('error', () => {});
    };
    pass(client, server);
    pass(server, client);
    client.on('close', () => this.clients.delete(client));
  }

  /** The router's places, each with a relay before it. */
  private relayed(candidates: readonly IceCandidate[]): Promise<IceCandidate[]> {
    const overUdp = candidates.filter(({ protocol }) => protocol === 'udp');
    return Promise.all(overUdp.map(async (one) => ({ ...one, port: await this.relayTo(one.port) })));
  }

  private async relayTo(routerPort: number): Promise<number> {
    const { network } = this;
    const front = this.openSocket();
    const deliver = (send: () => void) => {
      if (network !== this.network || Math.random() < this.weather.lost) return;
      const delay = delayIn(this.weather);
      if (delay === 0) send();
      else setTimeout(() => network === this.network && send(), delay);
    };
    // A browser tries the way from each of its addresses, and hears only what comes back the same way.
    const backs = new Map<number, DatagramSocket>();
    const backFor = (browserPort: number) => {
      const back = this.openSocket();
      back.on('message', (packet) => deliver(() => front.send(packet, browserPort, loopback)));
      backs.set(browserPort, back);
      return back;
    };
    front.on('message', (packet, { port }) => {
      const back = backs.get(port) ?? backFor(port);
      deliver(() => back.send(packet, routerPort, loopback));
    });
    await once(front, 'listening');
    return front.address().port;
  }

  private openSocket(): DatagramSocket {
    const socket = createSocket('udp4');
    socket.on('error', () => {});
    socket.bind(0, loopback);
    this.ends.add(() => socket.close());
    return socket;
  }
}

const delayIn = ({ late: [least, most] }: Weather): number => least + Math.random() * (most - least);
