import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { Agent, type Server as HttpsServer } from 'node:https';
import type { Socket } from 'node:net';
import cors from '@fastify/cors';
import fastify, { type FastifyInstance, type FastifyRequest } from 'fastify';
import { LogRedaction } from '../src/host/LogRedaction.ts';
import type { BuildSettings } from '../src/network/buildSettings.ts';
import { appPages } from './appPages.ts';
import { compressAnswers } from './compressAnswers.ts';
import { befall, breakOff, type Disturbance, Disturbances } from './Disturbances.ts';
import { type PracticeIdentity, practiceIdentity } from './identity.ts';
import { practiceMaker } from './maker/maker.ts';
import type { ManifestChanges } from './organisation/manifest.ts';
import { practiceOrganisation } from './organisation/practiceOrganisation.ts';
import type { Organisation } from './organisation/records.ts';
import { Refusal } from './Refusal.ts';
import { readForms } from './readForms.ts';
import { subjects } from './subjects.ts';
import type { Hardships } from './voice/Hardships.ts';
import { VoiceService } from './voice/VoiceService.ts';
import { VoiceWorker } from './voice/VoiceWorker.ts';

export interface PracticeServerOptions {
  /** 0 takes any free one. */
  port?: number;
  /** `corvane.localhost` or a name right below it. Every name has an organisation of its own. */
  name?: string;
  /** Where the built app lies. */
  appFolder?: string;
  /** For the app's pages, in place of the usual ones. */
  settings?: Partial<BuildSettings>;
  policy?: string;
  /** With that of a server that was stopped, and its port, this one is its restart: sessions hold. */
  organisation?: Organisation;
  /** As most proxies before a server do. `drop` and lost answers need HTTP/1.1: here they arrive as an odd success. */
  http2?: boolean;
  /** Without it the voice service says that it is out of order. */
  voice?: boolean;
  /** The voice service makes it hard for the app: in every way, or in those that are named. */
  hard?: boolean | Hardships;
}

export interface SeenRequest {
  method: string;
  /** The path first, then the other names by which a test may ask for it. */
  names: string[];
  query: unknown;
  headers: IncomingHttpHeaders;
  body: unknown;
}

export interface Front {
  readonly status: 200 | 401 | 403 | 429 | 502 | 503;
  readonly body: unknown;
}

const customerApi = '/api/customer/v1';
/** A name by which each request to the customer API goes, besides its own. */
const everyPath = '/*';

for (const { refusals } of subjects) Refusal.learn(refusals);

/** Stands in for a customer's server and for the maker's host. What it knows lasts as long as it runs. */
export class PracticeServer {
  readonly name: string;
  readonly identity: PracticeIdentity;
  readonly organisation: Organisation;
  readonly maker = practiceMaker();
  readonly manifest: ManifestChanges = {};
  readonly voice = new VoiceWorker();
  /** The voice service: who is connected to it, and on which channel. */
  readonly signaling: VoiceService;
  /** The latest requests, oldest first, without those for the app's own files. */
  readonly requests: SeenRequest[] = [];
  /** For clients in Node, which neither find the server by its name nor trust its certificate. */
  readonly agent: Agent;

  private readonly disturbances = new Disturbances();
  /** Their answers get lost. */
  private readonly unheard = new WeakSet<FastifyRequest>();
  private readonly comingIn = new Set<IncomingMessage>();
  private readonly app: FastifyInstance<HttpsServer>;
  private port = 0;

  static async start(options: PracticeServerOptions = {}): Promise<PracticeServer> {
    const server = new PracticeServer(await practiceIdentity(), options);
    await server.open(options);
    return server;
  }

  private constructor(
    identity: PracticeIdentity,
    { name = 'corvane.localhost', organisation, http2 = false, ...options }: PracticeServerOptions,
  ) {
    this.name = name;
    this.identity = identity;
    this.organisation = organisation ?? practiceOrganisation(name);
    this.agent = new Agent({ ca: identity.certificate.cert, host: '127.0.0.1', servername: name });
    // No browser opens a WebSocket over Node's HTTP/2.
    const secure = { https: { ...identity.certificate, allowHTTP1: true } };
    // An HTTP/2 server has a type of its own. What is asked of it here is the same.
    Object.assign(secure, { http2 });
    this.app = fastify(secure);
    this.signaling = new VoiceService(this, this.app.server, this.disturbances, options);
  }

  /** Known once the server listens: a route asks for it when it answers, not when it is set up. */
  get origin(): string {
    if (!this.port) throw new Error('The practice server does not listen yet.');
    return `https://${this.name}:${this.port}`;
  }

  /**
   * Disturbs the next request to a path, or as many as `times` says:
   *
   *     server.disturb('/config', { code: 'service_unavailable' });
   *     server.disturb('/config', { drop: true, times: Infinity });
   *     server.disturb('/chat/send', { answers: 0 }); // is sent, and nobody hears of it
   *
   * Paths of the customer API are named without their common beginning, and may be written as the route is, with
   * its parameters (`/sessions/:id`). Gives a function that takes back what has not happened yet.
   *
   * The voice service misbehaves in the same way: `/rtc/signaling` is a connection to it, and whatever is asked over
   * one goes by its event. There the deed is done, and it is the answer that is late, missing or doubled:
   *
   *     server.disturb('/rtc/signaling', { code: 'customer_account_disabled' });
   *     server.disturb('user-pushed-ptt-button', { after: 12_000 });
   *     server.disturb('ptt-join-request', { answers: 0 });
   */
  disturb(path: string, disturbance: Disturbance): () => void {
    return this.disturbances.add(path, disturbance);
  }

  /**
   * Something else answers in this server's place, as a proxy, a firewall or a hotel's sign-in does: with a page, or
   * with what else is given, to all that these paths are asked, or the whole customer API. Gives a function that takes it
   * away.
   */
  putAFront(front: Front['status'] | Front, ...paths: string[]): () => void {
    const page = '<!doctype html><title>Welcome</title><p>Accept our terms to go on.</p>';
    const answer = typeof front === 'number' ? { status: front, body: page } : front;
    const fronts = (paths.length > 0 ? paths : [everyPath]).map((path) =>
      this.disturb(path, { ...answer, times: Number.POSITIVE_INFINITY }),
    );
    return () => {
      for (const takeAway of fronts) takeAway();
    };
  }

  /** Breaks the connections of whoever is in the middle of sending something. */
  breakOffUploads(): void {
    for (const { socket } of this.comingIn) breakOff(socket);
  }

  /** The requests so far to a path, which is named as for `disturb`. */
  requestsTo(path: string): SeenRequest[] {
    return this.requests.filter(({ names }) => names.includes(path));
  }

  /** Ends every connection and the voice worker. The port is free afterwards. */
  async stop(): Promise<void> {
    await this.app.close();
    await this.signaling.close();
    await this.voice.close();
  }

  private async open({ port = 8443, ...options }: PracticeServerOptions): Promise<void> {
    const { app } = this;
    const sockets = new Set<Socket>();
    app.server.on('connection', (socket: Socket) => {
      sockets.add(socket);
      socket.once('close', () => sockets.delete(socket));
    });
    app.addHook('preClose', async () => {
      for (const socket of sockets) socket.destroy();
    });

    await app.register(cors, {
      origin: true,
      allowedHeaders: ['Authorization', 'X-Corvane-Panel-Code', 'Content-Type', 'Idempotency-Key'],
      exposedHeaders: ['retry-after', 'date'],
      maxAge: 600,
    });
    // A client that posts nothing may still name a type, and not always that of JSON.
    const types = ['application/json', 'application/x-www-form-urlencoded'];
    app.addContentTypeParser(types, { parseAs: 'string' }, async (_request: unknown, text: string) => {
      try {
        return text ? JSON.parse(text) : undefined;
      } catch {
        throw new Refusal('request_malformed');
      }
    });
    readForms(app);
    compressAnswers(app);
    app.addHook('onRequest', async ({ raw }) => {
      this.comingIn.add(raw);
      raw.once('close', () => this.comingIn.delete(raw));
    });
    app.addHook('preHandler', async (request, reply) => {
      const seen = this.see(request);
      const disturbance = this.disturbances.take(seen.names);
      if (disturbance?.answers === 0) this.unheard.add(request);
      return disturbance && befall(reply, disturbance);
    });
    app.addHook('onSend', async (request, reply, answer) => {
      if (this.unheard.delete(request)) breakOff(reply.raw.socket);
      // Node would give the real time, also where a test lets it pass faster.
      reply.header('date', new Date().toUTCString());
      return answer;
    });
    app.setErrorHandler((error, _request, reply) => {
      const refusal = refusalOf(error);
      return reply.code(refusal.status).headers(refusal.headers).send(refusal.answer());
    });
    for (const routes of subjects.flatMap((one) => one.otherRoutes ?? [])) routes(app, this);
    await app.register(
      async (api) => {
        for (const routes of subjects.flatMap((one) => one.routes ?? [])) routes(api, this);
      },
      { prefix: customerApi },
    );
    await appPages(app, this, options);
    this.port = Number(new URL(await app.listen({ port, host: '127.0.0.1' })).port);
  }

  private see({ method, url, routeOptions, query, headers, body }: FastifyRequest): SeenRequest {
    const path = url.replace(/\?.*/, '');
    // The app's own files have that route, too.
    const route = routeOptions.url === everyPath ? path : (routeOptions.url ?? path);
    const names = [path, route].flatMap((name) =>
      name.startsWith(customerApi) ? [name, name.slice(customerApi.length)] : [name],
    );
    if (path.startsWith(customerApi)) names.push(everyPath);
    const seen = { method, names, query, headers, body };
    if (/^\/(api|\.well-known)\//.test(path)) this.requests.push(seen);
    if (this.requests.length > 1000) this.requests.shift();
    return seen;
  }
}

function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  const status = error instanceof Error && 'statusCode' in error ? Number(error.statusCode) : 500;
  if (status < 500) return new Refusal('request_malformed');
  console.error(LogRedaction.redact(String(error instanceof Error ? error.stack : error)));
  return new Refusal('server_error');
}
