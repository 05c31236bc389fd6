import type { Server as HttpsServer } from 'node:https';
import type { IceCandidate } from 'mediasoup/types';
import { type DefaultEventsMap, Server } from 'socket.io';
import { LogRedaction } from '../../src/host/LogRedaction.ts';
import { readObject, readText } from '../../src/host/readers.ts';
import { hashOf } from '../account/secrets.ts';
import { type Disturbances, heldBack } from '../Disturbances.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer, PracticeServerOptions } from '../PracticeServer.ts';
import { endTalk, floorAnswers, priorityOf } from './floor.ts';
import { type Hardships, hardshipsIn } from './Hardships.ts';
import { LiveLine, type News } from './LiveLine.ts';
import { mediaAnswers, stopListening } from './media.ts';
import { messageAnswers } from './messages.ts';
import { placeAnswers } from './places.ts';
import type { Member, Room, VoiceSocket } from './Room.ts';
import { refusal } from './requests.ts';
import { type Deed, mayDo, whyRevoked } from './rights.ts';
import { hush, join, leave, roomAnswers } from './rooms.ts';
import { sosAnswers } from './sos.ts';
import type { VoiceRouter } from './VoiceRouter.ts';
import { type Standings, standingsOf, whatChanged } from './whatChanged.ts';
import { endWhisper, whisperAnswers } from './whispers.ts';

const path = '/rtc/signaling';

const answers = new Map(
  Object.entries({
    ...roomAnswers,
    ...mediaAnswers,
    ...floorAnswers,
    ...messageAnswers,
    ...whisperAnswers,
    ...sosAnswers,
    ...placeAnswers,
  }),
);

const wordsForNoLongerGood = [
  'invalid_rtc_admission',
  'rtc_token_replayed',
  'rtc_token_expired',
  'rtc_admission_expired',
  'expired_rtc_admission',
  'rtc_token_invalid',
  'rtc_admission_required',
  'rtc_token_missing',
  'policy_revision_stale',
];

/** Lets people onto their channels, keeps order there, and tells every account its news. */
export class VoiceService {
  readonly rooms = new Map<string, Room>();
  /** Everybody who is connected, on a channel or not. */
  readonly members = new Set<Member>();
  /** For the way to other networks. On one machine none is needed. */
  iceServers: { urls: string[]; username?: string; credential?: string }[] = [];
  /** Where the router waits for somebody's sound. A test may lay a bad line in between. */
  candidatesFor = async (_person: Person, candidates: IceCandidate[]): Promise<IceCandidate[]> => candidates;
  /** In milliseconds. The app lets go of the button somewhat earlier. */
  longestTalk = 130_000;
  readonly hard: Hardships;

  private readonly server: PracticeServer;
  private readonly disturbances: Disturbances;
  private readonly sockets: Server<DefaultEventsMap, DefaultEventsMap, DefaultEventsMap, { member: Member }>;
  private readonly liveLine: LiveLine;
  private readonly watch: NodeJS.Timeout;
  private standings: Standings;
  private refusals = 0;

  constructor(
    server: PracticeServer,
    http: HttpsServer,
    disturbances: Disturbances,
    { voice: inService = true, hard = false }: Pick<PracticeServerOptions, 'voice' | 'hard'>,
  ) {
    this.server = server;
    this.hard = hardshipsIn(hard);
    this.liveLine = new LiveLine(this.hard);
    this.disturbances = disturbances;
    this.standings = standingsOf(server.organisation);
    this.watch = setInterval(() => this.tellWhatChanged(), 200).unref();
    this.sockets = new Server(http, {
      path,
      transports: ['websocket'],
      serveClient: false,
      // Whoever loses the network while they speak keeps the channel from everybody else until this is noticed.
      pingInterval: 5000,
      pingTimeout: 10_000,
    });
    this.sockets.use((socket, next) => {
      const refused = inService ? this.receive(socket) : Promise.resolve('service_unavailable');
      // The client finds the code in the error's message, and once more in its data.
      refused.then(
        (code) => next(code ? Object.assign(new Error(code), { data: { code } }) : undefined),
        next,
      );
    });
    this.sockets.on('connection', (socket) => {
      const { member } = socket.data;
      this.members.add(member);
      socket.onAny((event: string, ...sent: unknown[]) => void this.deal(member, event, sent));
      socket.on('disconnect', () => {
        leave(this, member);
        this.members.delete(member);
      });
    });
  }

  get organisation(): Organisation {
    return this.server.organisation;
  }

  get origin(): string {
    return this.server.origin;
  }

  may({ person, admission }: Member, deed: Deed): boolean {
    return mayDo(this.organisation, person, admission.channelId, deed);
  }

  connectionsOf(person: Person): Member[] {
    return [...this.members].filter((member) => member.person === person);
  }

  /** Tells an account something wherever it is connected: `tell(amara, { name: 'live:alert', data: { … } })`. */
  tell({ id }: Pick<Person, 'id'>, news: News): void {
    const event = this.liveLine.number(id, news);
    for (const { person, socket } of this.members) {
      if (person.id === id) socket.emit(news.name, event);
    }
  }

  /** How long new connections may be silent: a window whose clock runs fast hears nothing for hours. */
  allowSilence(milliseconds: number): void {
    this.sockets.engine.opts.pingTimeout = milliseconds;
  }

  /** Breaks somebody's connections, as a lost network does. */
  hangUp(person: Person): void {
    for (const { socket } of this.connectionsOf(person)) socket.conn.close();
  }

  /**
   * Tells everybody what became different for them in the organisation, and takes from them what they may no longer
   * do. It happens by itself a few times a second, so that a test need only change the data.
   */
  tellWhatChanged(): void {
    const [before, now] = [this.standings, standingsOf(this.organisation)];
    const changes = whatChanged(this.organisation, before, now);
    this.standings = now;
    for (const { personId, news } of changes) this.tell({ id: personId }, news);
    for (const member of this.members) {
      const { id, name } = member.person;
      const earlier = before.get(id);
      if (earlier && earlier.facts.name !== now.get(id)?.facts.name) member.name = name;
      this.keepWithinRights(member);
    }
  }

  roomFor(id: string): Room {
    const room = this.rooms.get(id) ?? {
      id,
      hard: this.hard,
      router: null,
      members: new Map(),
      talk: null,
      floorGeneration: 0,
      alerts: new Map(),
    };
    this.rooms.set(id, room);
    return room;
  }

  async openRouter(room: Room): Promise<VoiceRouter> {
    try {
      const router = await this.server.voice.createRouter(this.hard);
      router.onLost(() => this.loseSound(room));
      return router;
    } catch (error) {
      room.router = null;
      throw error;
    }
  }

  closeRoom(room: Room): void {
    this.rooms.delete(room.id);
    room.router?.then(
      (router) => router.close(),
      () => {},
    );
  }

  report(error: unknown): void {
    console.error(LogRedaction.redact(String(error instanceof Error ? error.stack : error)));
  }

  /** An admission is good for this run of the service only. */
  async close(): Promise<void> {
    clearInterval(this.watch);
    this.organisation.admissions = [];
    await this.sockets.close();
  }

  /** Gives the code of the refusal, if there is one. */
  private async receive(socket: VoiceSocket): Promise<string | undefined> {
    const disturbance = this.disturbances.take([path]);
    if (disturbance) await heldBack(disturbance);
    if (disturbance?.drop) socket.conn.close();
    if (disturbance?.code) return disturbance.code;

    const { people, admissions } = this.organisation;
    const token = readText(socket.handshake.auth.rtc_admission_token)?.trim();
    if (!token) return 'missing_rtc_admission';
    const admission = admissions.find(({ tokenHash }) => tokenHash === hashOf(token));
    const person = people.find(({ id }) => id === admission?.personId);
    if (!admission || !person) return 'invalid_rtc_admission';
    if (admission.expiresAt.getTime() <= Date.now()) return 'expired_rtc_admission';
    if (this.hard.admissionsOpenOnce && admission.isUsed) return this.noLongerGood();
    admission.isUsed = true;
    socket.data.member = {
      socket,
      person,
      admission,
      room: null,
      name: person.name,
      priority: priorityOf(person),
      handRaised: false,
      audioMuted: false,
      whisperClosed: false,
      linkQuality: '',
      linkProtocol: '',
      media: null,
      whispersTo: null,
    };
    return whyRevoked(this.organisation, admission);
  }

  /** Services have many words for it. */
  private noLongerGood(): string {
    this.refusals += 1;
    return wordsForNoLongerGood.at(this.refusals % wordsForNoLongerGood.length) ?? '';
  }

  private async deal(member: Member, event: string, sent: unknown[]): Promise<void> {
    const { conn } = member.socket;
    const failed = (error: unknown) => {
      this.report(error);
      return refusal('server_error');
    };
    const acknowledge = sent.at(-1);
    const disturbance = this.disturbances.take([event]);
    if (disturbance?.drop) {
      await heldBack(disturbance);
      conn.close();
      return;
    }
    const instead = disturbance?.code ? refusal(disturbance.code) : disturbance?.body;
    const answer = instead === undefined ? await this.answer(member, event, sent[0]).catch(failed) : instead;
    if (disturbance) await heldBack(disturbance);
    if (typeof acknowledge !== 'function' || disturbance?.answers === 0) return;
    // Socket.IO answers once; so the finished packet goes out a second time.
    if (disturbance?.answers === 2) conn.once('packetCreate', ({ data }) => conn.send(data));
    acknowledge(answer);
  }

  private async answer(member: Member, event: string, sent: unknown): Promise<unknown> {
    const { room, socket } = member;
    const payload = readObject(sent) ?? {};
    if (event === 'ptt-join-request') return join(this, member, payload);
    if (!room) return { ...refusal('not_on_channel'), rejoin_required: true };
    const asked_room = readText(payload.room)?.trim();
    if (asked_room && asked_room !== room.id) {
      socket.emit('ptt-error', { code: 'channel_mismatch', asked_room });
      return refusal('channel_mismatch');
    }
    return answers.get(event)?.({ event, service: this, member, room, payload }) ?? refusal('unknown_event');
  }

  private keepWithinRights(member: Member): void {
    const { room, socket, person, admission } = member;
    if (whyRevoked(this.organisation, admission)) {
      socket.disconnect(true);
      return;
    }
    if (!room) return;
    const priority = priorityOf(person);
    if (priority !== member.priority) socket.emit('ptt-standing-changed', { my_priority: priority });
    member.priority = priority;
    const isHeard = room.talk?.member === member && !room.alerts.has(person.id);
    if (isHeard && !this.may(member, 'talk')) endTalk(room, 'ptt-floor-denied', 'ptt_not_allowed');
    if (member.whispersTo && !this.may(member, 'whisper')) endWhisper(member, 'whisper_not_allowed');
    if (!this.may(member, 'listen')) stopListening(member, room);
  }

  /** The program that carries the sound fell over. Who comes back finds a new one. */
  private loseSound(room: Room): void {
    room.router = null;
    for (const member of room.members.values()) {
      hush(room, member);
      member.socket.emit('ptt-error', { code: 'sound_lost', rejoin_required: true });
    }
  }
}
