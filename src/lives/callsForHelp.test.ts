import * as fakeParameters from 'mediasoup-client/fakeParameters';
import { beforeEach, expect, it, vi } from 'vitest';
import { hashOf } from '../../server/account/secrets.ts';
import { type Disturbance, Disturbances } from '../../server/Disturbances.ts';
import { VoiceService } from '../../server/voice/VoiceService.ts';
import { serverConfig } from '../account/contract/serverConfig.fixture.ts';
import { timeInTest } from '../channel/session/timeInTest.fixture.ts';
import { microphoneInTest } from '../channel/sound/VoiceInTest.fixture.ts';
import { pause } from '../network/pause.ts';
import { memoryBackends, memoryPrefs, storeAll } from '../storage/memoryBackends.fixture.ts';
import { type Any, anyBy, whatGoesWrong } from './anyBy.fixture.ts';
import { Air, type WholeApp } from './WholeApp.fixture.ts';

/**
 * Random lives of four people with five devices. Each device has a whole app of its own, on the practice server's voice
 * service: lines break, pages begin anew, answers get lost. What always holds is in `whatIsWrong`, and a life that went
 * wrong is told step by step. One takes one to two seconds.
 */
const steps = 20;

vi.mock('socket.io', () => import('./WholeApp.fixture.ts'));
// Everybody may do everything, and nobody is called by a push.
vi.mock('../../server/voice/rights.ts', () => ({ mayDo: () => true, whyRevoked: () => undefined }));
vi.mock('../../server/voice/whatChanged.ts', () => ({ standingsOf: () => new Map(), whatChanged: () => [] }));
vi.mock('../../server/wake/wakeEvents.ts', () => ({ wake() {}, takeBack() {} }));
vi.mock('../../server/map/positions.ts', () => ({ notePosition() {} }));
vi.mock('../alerts/missed/readOutWhenClosed.ts', () => ({ readOutWhenClosed: async () => {} }));

timeInTest();
microphoneInTest();
beforeEach(() => {
  const mediaDevices = Object.assign(new EventTarget(), navigator.mediaDevices);
  vi.stubGlobal('navigator', { ...navigator, mediaDevices });
});
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

const profile = { acceptsWhisper: true };
const people = ['Ada', 'Ben', 'Cleo', 'Dan'].map((name, at) => ({
  id: at + 1,
  name,
  rank: 1,
  team: null,
  profile,
}));

/** The real one, but for its sound and its rights. */
function beginTheService(hard: boolean) {
  let made = 0;
  const streams = new Set<string>();
  /** By the way out of whoever whispers: the one way in by which they are heard. */
  const whispers = new Map<string, string>();
  const router = {
    onLost() {},
    rtpCapabilities: fakeParameters.generateRouterRtpCapabilities(),
    createTransport: async () => ({
      ...fakeParameters.generateTransportRemoteParameters(),
      id: `t${++made}`,
    }),
    async connect() {},
    async produce() {
      streams.add(`p${++made}`);
      return `p${made}`;
    },
    canBeHeard: (stream: string) => streams.has(stream),
    async consume(_transport: string, producerId: string) {
      const codec = { codecMimeType: 'audio/opus' };
      const { id, rtpParameters } = fakeParameters.generateConsumerRemoteParameters(codec);
      return { id, producerId, kind: 'audio', rtpParameters };
    },
    async whisper(from: string, to: string | null) {
      if (to === null) whispers.delete(from);
      else whispers.set(from, to);
    },
    closeProducer: (stream: string) => streams.delete(stream),
    heardBy: () => [],
    stopListening() {},
    closeTransport() {},
    close() {},
  };
  const organisation = { people, admissions: [] as object[], channels: [] };
  const server = {
    organisation,
    origin: 'https://voice.example',
    voice: { createRouter: async () => router },
  };
  const disturbances = new Disturbances();
  const as = (what: object) => Object.assign(Object.create(null), what);
  const service = new VoiceService(as(server), as({}), disturbances, { hard });
  const admit = (personId: number): string => {
    const token = `${personId}-${organisation.admissions.length}`;
    const expiresAt = new Date(Date.now() + 300_000);
    organisation.admissions.push({ personId, channelId: 'harbour', tokenHash: hashOf(token), expiresAt });
    return token;
  };
  const speaksToAll = (lineId: string): boolean => {
    const { members, talk, alerts } = service.roomFor('harbour');
    const media = members.get(lineId)?.media;
    // An SOS keeps the floor until the service takes its end, which is told again where it was refused.
    const isForAnSos = [...alerts.values()].some(({ requestId }) => requestId === talk?.requestId);
    const hasTheFloor = talk?.member.socket.id === lineId && !isForAnSos;
    return !!media && (hasTheFloor || !whispers.has(media.sendTransportId));
  };
  return { disturbances, admit, speaksToAll };
}

class Device {
  readonly name: string;
  readonly personId: number;
  readonly air = new Air();
  app: WholeApp | null = null;
  /** They have called for help here, and not ended it. */
  isInNeed = false;
  /** Their SOS may have stopped, and they have read so. */
  mayHaveStopped = false;
  /** The page was loaded anew: it has asked whether to call again. */
  hasAsked = false;
  place: readonly [number, number] = [47, 11];
  talksUntil = 0;
  private known = { over: '', since: 0, at: 0, callers: [] as string[] };
  private readonly backends = memoryBackends();
  private readonly phone: { isOnAChannel: boolean } | null;
  private readonly admit: (personId: number) => string;

  constructor(name: string, admit: Device['admit'], { isAPhone = false } = {}) {
    this.name = name;
    this.personId = people.findIndex((one) => name.startsWith(one.name)) + 1;
    this.phone = isAPhone ? { isOnAChannel: false } : null;
    this.admit = admit;
  }

  get owner(): string {
    return people[this.personId - 1]?.name ?? '';
  }

  /** Its page says that an SOS is on. */
  get isCalling(): boolean {
    return !!this.app && !['none', 'stopped', 'notSent'].includes(this.app.ownSos);
  }

  get isOnTheChannel(): boolean {
    return this.app?.where === 'onTheChannel';
  }

  async store(): Promise<void> {
    const permissions = { can_listen: true, can_speak: true, can_send_sos: true, can_view_map: true };
    const channels = [{ channel_id: 'harbour', name: 'Harbour', permissions }];
    const feature_flags = { whisper: true, map: true, location_sharing: true, sos: true, webrtc_ptt: true };
    await storeAll(await memoryPrefs(this.backends), {
      active_server_id: 'local_mock',
      active_account_id: String(this.personId),
      display_name: this.owner,
      customer_channel_cache: JSON.stringify({ policy_revision: 1, channels }),
      customer_bootstrap_config: JSON.stringify(serverConfig({ feature_flags })),
    });
  }

  async open({ joins = true, isLoadedAgain = false } = {}): Promise<void> {
    vi.resetModules();
    const { beginTheApp } = await import('./WholeApp.fixture.ts');
    const { air, backends, personId, phone } = this;
    const admit = () => (air.isDead ? null : this.admit(personId));
    this.app = await beginTheApp({ backends, personId, air, admit, phone, isLoadedAgain });
    this.app.isAt(this.place);
    await pass(0);
    if (joins) this.app.join();
  }

  close({ isLoadedAgain = false } = {}): void {
    // Where nothing keeps the channel, a new page asks before it calls again.
    this.hasAsked ||= this.isInNeed && !((this.phone || isLoadedAgain) && this.isOnTheChannel);
    this.mayHaveStopped ||= this.hasAsked;
    this.app?.vanish();
    this.app = null;
    this.known.callers = [];
  }

  /** Whom this device has lost sight of, though its line held. After a break, nobody may tell it of a call again. */
  forgets(): string[] {
    const { app, known } = this;
    const over = app?.lineId ?? '';
    const since = over === known.over ? known.since : Date.now();
    const callers = app?.calls.map(({ name }) => name) ?? [];
    this.known = { over, since, at: Date.now(), callers };
    const isSteady = over === known.over && known.at - known.since > 10_000;
    return isSteady ? known.callers.filter((one) => one !== this.owner && !callers.includes(one)) : [];
  }

  /** The others have its SOS, and none of them may lose it. */
  get isKnownToCall(): boolean {
    const isYetToGoOut = ['sending', 'waiting'].includes(this.app?.ownSos ?? '');
    return this.isInNeed && !this.mayHaveStopped && !isYetToGoOut;
  }

  /** Nobody has pressed a button, and no call for help of theirs is on. */
  get isOverheard(): boolean {
    return !!this.app?.isHeard && !this.isCalling && Date.now() > this.talksUntil;
  }

  get state(): string {
    const { app, name } = this;
    if (!app) return `${name}: closed`;
    const calls = app.calls.map((call) => call.name).join('+');
    return `${name}: ${this.isOnTheChannel ? '' : `${app.where} `}${app.ownSos}${app.isHeard ? ' heard' : ''} [${calls}]`;
  }
}

/** Gives false where there is nothing to do. */
type Acts = Record<string, (device: Device) => unknown>;

function actsOf(devices: readonly Device[], disturbances: Disturbances, any: Any): Acts {
  let moves = 0;
  const move = (device: Device) => {
    device.place = [47 + ++moves / 100, 11 + device.personId];
    device.app?.isAt(device.place);
  };
  const othersOf = (device: Device) =>
    devices.filter((one) => one !== device && one.personId === device.personId && one.isInNeed);
  const call = (device: Device) => {
    if (!device.isOnTheChannel || device.isCalling) return false;
    // An SOS that was ended from here would take the place of the new one, once its device has a line again.
    const isUnaware = (one: Device) => one.personId === device.personId && !one.isInNeed && one.isCalling;
    if (devices.some(isUnaware)) return false;
    // Some services know one call a person: the newer one takes the place of the other.
    const others = othersOf(device);
    for (const one of others) one.mayHaveStopped = true;
    Object.assign(device, { isInNeed: true, mayHaveStopped: others.length > 0, hasAsked: false });
    move(device);
    device.app?.bloc.userSosStart();
    return true;
  };
  const end = async (device: Device) => {
    if (!device.app || !device.isInNeed) return false;
    const others = othersOf(device);
    if (others.length > 0) await pass(1);
    // The service may take the end for theirs, and one without a line can't tell it otherwise until it is back.
    for (const one of others) one.mayHaveStopped = one.app?.ownSos !== 'live' || one.air.isDead;
    device.isInNeed = false;
    device.app.bloc.userSosEnd();
    return true;
  };
  const whisper = async (device: Device) => {
    const { app, isInNeed, isOnTheChannel } = device;
    const to = any(devices.filter((one) => one !== device)).app?.lineId;
    if (!app || !to || !isOnTheChannel || isInNeed) return false;
    const lasts = any([300, 3_000, 20_000]);
    device.talksUntil = Math.max(device.talksUntil, Date.now() + lasts + 500);
    // A key of their phone may be down already, and stay so.
    if (any([true, false])) app.bloc.startRecord('hardware');
    await pass(0.5);
    app.whisperTo(to);
    return setTimeout(() => {
      app.endWhisper();
      app.bloc.stopRecord('hardware');
    }, lasts);
  };
  const comeBack = ({ air }: Device) => (air.isDead ? Object.assign(air, { isDead: false }) : false);
  const come = (device: Device) => (device.app ? false : device.open());
  const isSlow: Disturbance = {
    get after() {
      return pause(4_000);
    },
  };
  const oddities: readonly Disturbance[] = [{ code: 'server_error' }, { answers: 0 }, isSlow];
  return {
    call,
    callAgain: call,
    callOnceMore: call,
    end,
    endAgain: end,
    endItFromAnother(device) {
      // Their own is the one that its button ends.
      if (device.isCalling) return false;
      const [other, ...more] = othersOf(device);
      if (!other || more.length > 0 || other.isOnTheChannel || !device.app?.endTheOneElsewhere())
        return false;
      // That device may say so until it is looked at.
      return Object.assign(other, { isInNeed: false, mayHaveStopped: true });
    },
    move: (device) => (device.isInNeed ? move(device) : false),
    driveIntoAValley: ({ air }) => (air.isDead ? false : Object.assign(air, { isDead: true })),
    comeOutOfTheValley: comeBack,
    comeBack,
    changeNetwork: ({ air }) => air.changeNetwork(),
    loseTheLine: ({ air }) => air.cut(),
    async loadThePageAnew(device) {
      if (!device.app) return false;
      const isLoadedAgain = any([true, false]);
      device.close({ isLoadedAgain });
      await pass(any([0, 1, 20]));
      return device.open({ joins: false, isLoadedAgain });
    },
    come,
    comeAtLast: come,
    talk(device) {
      const { app, isInNeed, isOnTheChannel } = device;
      if (!isOnTheChannel || isInNeed) return false;
      app?.bloc.startRecord('ui');
      device.talksUntil = Math.max(device.talksUntil, Date.now() + 3_000);
      return setTimeout(() => app?.bloc.stopRecord('ui'), 3_000);
    },
    whisper,
    whisperAgain: whisper,
    serviceErrs: () => void disturbances.add(any(['ptt-start-sos', 'ptt-end-sos']), any(oddities)),
  };
}

/** What always holds once everybody has had a line for some minutes. */
function whatIsWrong(devices: readonly Device[]): string[] {
  const wrong: string[] = [];
  const inNeed = devices.filter((one) => one.isInNeed);
  const live = inNeed.filter(({ app }) => app?.ownSos === 'live');
  for (const one of inNeed) {
    const ofTheSame = inNeed.filter(({ personId }) => personId === one.personId);
    const isOneEnough = ofTheSame.some((other) => other.hasAsked || live.includes(other));
    const mayBeSilent = one.mayHaveStopped && (ofTheSame.length < 2 || isOneEnough);
    if (!live.includes(one) && !mayBeSilent) wrong.push(`The SOS of ${one.name} is given up`);
    if (live.includes(one) && !one.app?.isHeard) wrong.push(`${one.name} is live, and not heard`);
  }
  for (const { name, owner, app, isInNeed, isCalling } of devices) {
    if (!app) continue;
    if (!isInNeed && isCalling) wrong.push(`${name} has an SOS that was ended`);
    if (app.isInAWhisper) wrong.push(`${name} is still in a whisper`);
    for (const caller of new Set(live.map((one) => one.owner).filter((one) => one !== owner))) {
      const calls = app.calls.filter((call) => call.name === caller);
      const places = live.filter((one) => one.owner === caller).map(({ place }) => String(place));
      if (calls.length === 0) wrong.push(`${name} knows nothing of ${caller}`);
      else if (!calls.some(({ latitude, longitude }) => places.includes(String([latitude, longitude]))))
        wrong.push(`${name} looks for ${caller} in the wrong place`);
      if (!app.notified.includes(caller)) wrong.push(`${name} has no notification of ${caller}`);
    }
    for (const caller of new Set([...app.calls.map((call) => call.name), ...app.notified]))
      if (!inNeed.some((one) => one.owner === caller)) wrong.push(`${name} still looks for ${caller}`);
  }
  return wrong;
}

/** The story of one life, if anything went wrong in it. */
async function live(seed: number): Promise<string> {
  const any = anyBy(seed);
  const hard = any([false, true]);
  const { disturbances, admit, speaksToAll } = beginTheService(hard);
  const devices = ["Ada's phone", "Ada's computer", "Ben's computer", "Cleo's phone", "Dan's phone"].map(
    (name) => new Device(name, admit, { isAPhone: name.endsWith('phone') }),
  );
  const began = Date.now();
  const story = [`Life ${seed}${hard ? ', on a hard service' : ''}`];
  const wrong = new Set<string>();
  const note = (what: string) => {
    story.push(
      `${((Date.now() - began) / 1000).toFixed(1)} ${what} | ${devices.map((one) => one.state).join(' | ')}`,
    );
    for (const one of devices) {
      if (one.isOverheard) wrong.add(`${what}: the microphone of ${one.name} is open`);
      if (one.app?.isOutdated) wrong.add(`${what}: what ${one.name} says of talking is outdated`);
      if (one.app?.whispersTo && one.app.isHeard && speaksToAll(one.app.lineId ?? ''))
        wrong.add(`${what}: ${one.name} whispers to all, or keeps them from talking`);
      for (const caller of one.forgets())
        if (devices.some((other) => other.owner === caller && other.isKnownToCall))
          wrong.add(`${what}: ${one.name} has lost sight of ${caller}`);
    }
  };
  const late = any([[4], [4, 3], [1], []]);
  for (const [at, device] of devices.entries()) {
    await device.store();
    if (!late.includes(at)) await device.open();
  }
  await pass(5);
  note('It begins');

  const acts = actsOf(devices, disturbances, any);
  for (let step = 0; step < steps; ) {
    const act = any(Object.keys(acts));
    const device = any(devices);
    if ((await acts[act]?.(device)) === false) continue;
    step++;
    await pass(any([0.02, 0.3, 1, 3, 8, 20, 40]));
    note(`${device.name}: ${act}`);
  }

  // All is well again.
  while (disturbances.take(['ptt-start-sos', 'ptt-end-sos']));
  for (const device of devices) {
    device.air.isDead = false;
    if (!device.app) await device.open();
  }
  await pass(20);
  for (const { app } of devices) if (app?.where === 'notOnAChannel') app.join();
  await pass(100);
  note('After two quiet minutes');
  for (const what of whatIsWrong(devices)) wrong.add(what);
  for (const device of devices) {
    if (device.app?.ownSos === 'none') continue;
    device.isInNeed = false;
    device.app?.bloc.userSosEnd();
    await pass(any([0, 0.5, 2]));
  }
  await pass(60);
  note('All have ended theirs');
  for (const what of whatIsWrong(devices)) wrong.add(`In the end, ${what}`);
  for (const device of devices) device.close();
  vi.clearAllTimers();
  return wrong.size > 0 ? [...story, ...wrong].join('\n  ') : '';
}

it('whoever calls for help is heard and found by everybody until they end it, and no longer, and whoever whispers by one alone', async () => {
  expect(await whatGoesWrong(8, live)).toBe('');
}, 3_600_000);

async function begin(name: string, admit: Device['admit']): Promise<Device> {
  const device = new Device(name, admit);
  await device.store();
  await device.open();
  return device;
}

const comesOnTheChannel = async (device: Device) => {
  while (!device.isOnTheChannel) await pass(0.01);
};

interface Three {
  phone: Device;
  computer: Device;
  colleague: Device;
}

it.each<[string, from: number, (three: Three, moment: number) => Promise<unknown>]>([
  [
    'an earlier one is told as over that was ended on their phone without a line',
    4.9,
    async ({ phone, computer }, moment) => {
      phone.app?.bloc.userSosStart();
      await pass(3);
      phone.air.isDead = true;
      phone.app?.bloc.userSosEnd();
      await pass(40);
      phone.air.isDead = false;
      await comesOnTheChannel(phone);
      await pass(moment);
      computer.app?.bloc.userSosStart();
    },
  ],
  [
    'the one on their phone ends, while a newcomer is told of both',
    3.02,
    async ({ phone, computer, colleague }, moment) => {
      computer.app?.bloc.userSosStart();
      await pass(5);
      phone.app?.bloc.userSosStart();
      await pass(5);
      colleague.close();
      await pass(5);
      await colleague.open();
      await comesOnTheChannel(colleague);
      await pass(moment);
      phone.app?.bloc.userSosEnd();
    },
  ],
])(
  'an SOS goes on when in the same moment %s',
  async (_what, from, happens) => {
    for (const later of [0, 0.03, 0.06]) {
      // It knows one call a person.
      const { admit } = beginTheService(true);
      const phone = await begin("Ada's phone", admit);
      const computer = await begin("Ada's computer", admit);
      const colleague = await begin("Ben's computer", admit);
      await pass(10);
      await happens({ phone, computer, colleague }, from + later);
      await pass(30);
      expect([computer.app?.ownSos, computer.app?.isHeard]).toEqual(['live', true]);
      expect(colleague.app?.calls).not.toEqual([]);
      computer.app?.bloc.userSosEnd();
      await pass(30);
      expect(colleague.app?.calls).toEqual([]);
      for (const one of [phone, computer, colleague]) one.close();
      vi.clearAllTimers();
    }
  },
  60_000,
);
