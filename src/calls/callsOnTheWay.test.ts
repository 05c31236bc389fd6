import { BehaviorSubject, Subject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { speakCuesWith } from '../channel/sayOutLoud.ts';
import { timeInTest } from '../channel/session/timeInTest.fixture.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { callServiceChannel } from '../host/channels/callServiceChannel.ts';
import { shadeInTest } from '../host/notifications/shadeInTest.fixture.ts';
import { somebodyLooks } from '../host/somebodyLooks.ts';
import { ThePhoneIsLocked } from '../host/ThePhoneIsLocked.ts';
import { type Any, anyBy, whatGoesWrong } from '../lives/anyBy.fixture.ts';
import { Connectivity } from '../network/Connectivity.ts';
import { LinkReading } from '../network/LinkWatch.ts';
import { pause } from '../network/pause.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { LifeOnTheChannels } from '../talk/tuning/LifeOnTheChannels.fixture.ts';
import { dismissPushedPages } from '../ui/pages/openPages.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { cardsGoInTheirTime, putCardAway } from '../ui/toasts/cardsInTime.fixture.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';
import { CallLauncher } from './CallLauncher.ts';
import { CallNotifications } from './notices/CallNotifications.ts';
import { IncomingCallWatch } from './notices/IncomingCallWatch.ts';
import { OngoingCall } from './OngoingCall.ts';
import { CallPage } from './screen/CallPage.tsx';
import { callQuestions } from './screen/callQuestions.tsx';
import { newCallClient } from './voice/newCallClient.ts';

/**
 * Random lives of Ada, who is on a channel, calls and is called: with the phone in her hand or in a pocket, on any line, and
 * with another device that answers, too. The app's calls and channels are real; the server, the phone and the voices are
 * made up. What always holds is in `watch` and after "At rest": she is back on her channel after each call, no microphone
 * stays open, she hears of each call that she missed, and what she is told of her channel is true. A life that went
 * wrong is told step by step.
 */
const steps = 60;

vi.mock('./voice/newCallClient.ts');

timeInTest();
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  const cards = cardsGoInTheirTime();
  return () => cards.unsubscribe();
});
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

interface Party {
  readonly id: number;
  readonly name: string;
  state: 'joined' | 'ringing' | 'declined' | 'missed' | 'left';
}

/** As the server knows it. */
class Call {
  readonly id: string;
  readonly isIncoming: boolean;
  readonly ada: Party;
  readonly others: readonly Party[];
  end: 'missed' | 'declined' | 'cancelled' | 'ended' | null = null;
  /** On this device. */
  hasRung = false;
  /** She has seen it ring, has turned it down, or was in it, here or on her other device. */
  isKnownToHer = false;
  /** With this device. */
  wasOnIt = false;
  /** She has answered it on her other device. */
  isElsewhere = false;
  /** Her app has never heard that it began. */
  isLost = false;
  private readonly began = Date.now();
  private isAnswered = false;

  constructor(number: number, { isIncoming, isGroup }: { isIncoming: boolean; isGroup: boolean }) {
    this.id = `call${number}`;
    this.isIncoming = isIncoming;
    this.ada = { id: 1, name: 'Ada', state: isIncoming ? 'ringing' : 'joined' };
    this.others = (isGroup ? ['Mei', 'Jonas'] : ['Mei']).map((name, at) => ({
      id: at + 2,
      name: `${name} (${this.id})`,
      state: isIncoming && at === 0 ? 'joined' : 'ringing',
    }));
  }

  get caller(): string {
    return this.others[0]?.name ?? '';
  }

  get isWithAda(): boolean {
    return !this.end && ['joined', 'ringing'].includes(this.ada.state);
  }

  private get parties(): readonly Party[] {
    return [this.ada, ...this.others];
  }

  timePasses(): void {
    if (Date.now() - this.began < 60_000) return;
    for (const party of this.parties) if (party.state === 'ringing') party.state = 'missed';
    this.endIfDeserted('missed');
  }

  answer(party: Party): void {
    if (this.end || party.state !== 'ringing') return;
    party.state = 'joined';
    this.isAnswered = true;
  }

  leave(party: Party): void {
    if (this.end || !['joined', 'ringing'].includes(party.state)) return;
    const isDeclined = party.state === 'ringing';
    party.state = isDeclined ? 'declined' : 'left';
    this.endIfDeserted(isDeclined ? 'declined' : 'cancelled');
  }

  private endIfDeserted(how: NonNullable<Call['end']>): void {
    const staying = this.parties.filter(({ state }) => state === 'joined' || state === 'ringing');
    if (this.end || (staying.length > 1 && staying.some(({ state }) => state === 'joined'))) return;
    for (const party of staying) if (party.state === 'ringing') party.state = 'missed';
    this.end = this.isAnswered ? 'ended' : how;
  }

  private get status(): string {
    const { state } = this.ada;
    const isGroup = this.others.length > 1;
    if (state === 'declined') return 'rejected';
    if (this.end && !(isGroup && state === 'missed')) return this.end;
    if (state === 'left') return 'ended';
    if (state === 'joined') return isGroup || this.isAnswered ? 'answered' : 'ringing';
    return state;
  }

  toJson(): object {
    const { id, isIncoming, others, parties } = this;
    const isGroup = others.length > 1;
    const rows = parties.map((one) => ({
      user_id: one.id,
      name: one.name,
      state: one.state,
      is_self: one === this.ada,
    }));
    return {
      call_id: id,
      rtc_room: id,
      status: this.status,
      outgoing: !isIncoming,
      is_group: isGroup,
      peer_id: others[0]?.id,
      peer_name: this.caller,
      on_call_count: parties.filter(({ state }) => state === 'joined').length,
      participants: isGroup ? rows : [],
    };
  }
}

class CallServer {
  readonly calls: Call[] = [];
  /**
   * A dead one takes every request and answers none. One that loses answers lets the requests through. Behind a gateway,
   * the server hears of none.
   */
  line: 'good' | 'none' | 'dead' | 'losesAnswers' | 'gateway' = 'good';
  answersTake = 50;
  private readonly any: Any;

  constructor(any: Any) {
    this.any = any;
  }

  /** The one that Ada is in, or that rings at hers. */
  get current(): Call | undefined {
    for (const call of this.calls) call.timePasses();
    return this.calls.findLast((call) => call.isWithAda);
  }

  /** Null where Ada is in a call already. */
  begin(how: { isIncoming: boolean; isGroup: boolean }): Call | null {
    if (this.current) return null;
    const call = new Call(this.calls.length + 1, how);
    this.calls.push(call);
    return call;
  }

  async request(path: string) {
    const { line } = this;
    const takes = this.answersTake * this.any([0.2, 1, 1, 1.5, 4]);
    if (line === 'none') return noNetwork;
    if (line === 'dead') {
      await pause(10_000);
      return { fails: 'ECONNABORTED' };
    }
    await pause(takes / 2);
    if (line === 'gateway') return { status: 403, data: { message: 'Forbidden' } };
    const data = this.answerTo(path);
    await pause(takes / 2);
    if (line === 'good')
      return data
        ? answerWith(data)
        : { status: 409, data: { ok: false, error: { code: 'customer_call_already_active' } } };
    const begun = /start/.test(path) && this.calls.at(-1);
    if (begun) begun.isLost = true;
    return noNetwork;
  }

  private answerTo(path: string): object | null {
    const { current } = this;
    const [, , what, action] = path.split('/');
    if (what === 'history') return { calls: [] };
    if (what === 'incoming') {
      const ringing = current?.ada.state === 'ringing' ? current : null;
      return { call: ringing?.toJson() ?? null };
    }
    if (what === 'start') return this.begin({ isIncoming: false, isGroup: false })?.toJson() ?? null;
    if (what === 'group') {
      const call = this.begin({ isIncoming: false, isGroup: true });
      return call && { group_room: call.id, peers: call.others };
    }
    const call = this.calls.find(({ id }) => id === what);
    if (!call) return null;
    if (action === 'answer') call.answer(call.ada);
    else if (action === 'reject' || action === 'end') {
      if (call.ada.state === 'ringing') call.isKnownToHer = true;
      call.leave(call.ada);
    }
    return call.toJson();
  }
}

type Note = (what: string) => void;

/** In a pocket where no service runs it lets none begin, from some seconds after the last look or press on. */
class Phone {
  readonly runs = { call: false, talk: false };
  readonly sounds = new Set<string>();
  hasRefused = false;
  private heldUntil = 0;

  constructor(note: Note) {
    const { runs, sounds } = this;
    const mayBegin = (which: keyof typeof runs) => {
      const may = somebodyLooks() || runs.call || runs.talk || Date.now() <= this.heldUntil;
      if (!may) this.hasRefused = true;
      if (!may || !runs[which]) note(`the phone ${may ? 'begins' : 'REFUSES'} its service for the ${which}`);
      return may;
    };
    vi.spyOn(callServiceChannel, 'startCall').mockImplementation(async () => {
      runs.call = mayBegin('call');
    });
    vi.spyOn(callServiceChannel, 'updateCall').mockResolvedValue();
    vi.spyOn(callServiceChannel, 'stopCall').mockImplementation(async () => {
      runs.call = false;
    });
    const talk = PttSessionServiceController.instance;
    const runsForTalk = (is: boolean) => {
      runs.talk = is;
      talk.runs.next(is);
      return is;
    };
    runsForTalk(false);
    vi.spyOn(talk, 'startSession').mockImplementation(async () => {
      await pause(30);
      return runsForTalk(mayBegin('talk'));
    });
    vi.spyOn(talk, 'stopSession').mockImplementation(async () => void runsForTalk(false));
    vi.spyOn(talk, 'restoreActiveSession').mockImplementation(async () => runs.talk);
    vi.spyOn(talk, 'consumePendingLeaveRequest').mockResolvedValue(false);
    for (const [play, stop] of [
      ['playCallRingtone', 'stopCallRingtone'],
      ['playCallRingback', 'stopCallRingback'],
    ] as const) {
      vi.spyOn(AudioPlayerHelper, play).mockImplementation(() => void sounds.add(play));
      vi.spyOn(AudioPlayerHelper, stop).mockImplementation(() => void sounds.delete(play));
    }
    const route = AudioRouteController.instance;
    vi.spyOn(route, 'resetToCallDefault').mockImplementation(async () => void sounds.add('voice'));
    vi.spyOn(route, 'beginVoiceCommunication').mockImplementation(async () => void sounds.add('voice'));
    vi.spyOn(route, 'endVoiceCommunication').mockImplementation(async () => void sounds.delete('voice'));
    vi.spyOn(route, 'reapply').mockResolvedValue();
  }

  isTouched(): void {
    this.heldUntil = Date.now() + 5_000;
  }

  isLookedAt(): void {
    ThePhoneIsLocked.instance.locked.next(false);
    appLifecycle.next('resumed');
  }

  isPutAway({ isLocked = true, isHidden = true } = {}): void {
    if (somebodyLooks()) this.isTouched();
    if (isLocked) ThePhoneIsLocked.instance.locked.next(true);
    if (isHidden) appLifecycle.next('hidden');
  }
}

/** Ada's voice in one call. */
class CallVoice {
  readonly displayName = 'Ada';
  readonly joinedRoom = new Subject<void>();
  readonly disconnected = new Subject<void>();
  readonly soundLost = new Subject<void>();
  readonly participantsUpdates = new Subject<unknown[]>();
  readonly voiceWay = new BehaviorSubject('open');
  readonly voiceArrived = new Subject<void>();
  readonly onRejoinRefused = null;
  isHeard = false;
  private state: 'new' | 'in' | 'cut' | 'gone' = 'new';
  private readonly server: CallServer;

  constructor(server: CallServer) {
    this.server = server;
  }

  useCallAdmission(): void {}
  prepareTheSound(): void {}

  async connect(): Promise<void> {
    await pause(100);
    if (this.server.line !== 'good') throw new Error('There is no line.');
  }

  async joinRoom(): Promise<void> {
    await pause(100);
    if (this.state === 'gone' || this.server.line !== 'good') return;
    this.state = 'in';
    this.joinedRoom.next();
  }

  startRecord(): void {
    this.isHeard = true;
  }

  stopRecord(): void {
    this.isHeard = false;
  }

  readLink = async () => LinkReading.unknown;
  callQualityMetricsSnapshot = () => ({ iceFailures: 0, recentReconnects: 0, lastRoundTripMs: null });

  dispose(): void {
    this.state = 'gone';
    this.isHeard = false;
  }

  theLineChanges(): void {
    const isGood = this.server.line === 'good';
    if (isGood && this.state === 'cut') setTimeout(() => this.state === 'cut' && this.joinRoom(), 700);
    if (isGood || this.state !== 'in') return;
    this.state = 'cut';
    this.disconnected.next();
  }
}

const ongoing = OngoingCall.instance;

/** Gives false where there is nothing to do. */
type Acts = Record<string, () => unknown>;

interface Surroundings {
  readonly server: CallServer;
  readonly phone: Phone;
  readonly shade: ReturnType<typeof shadeInTest>;
  readonly voices: readonly CallVoice[];
  readonly any: Any;
  readonly life: LifeOnTheChannels;
  /** She has put away the offer of her channel, and not gone there since. */
  readonly her: { isOffByChoice: boolean };
}

function actsOf({ server, phone, shade, voices, any, life, her }: Surroundings): Acts {
  const becomes = (line: CallServer['line']) => {
    if (line === server.line) return false;
    server.line = line;
    for (const voice of voices) voice.theLineChanges();
    return line;
  };
  const press = (action: 'answer' | 'decline') => {
    const notice = [...shade.values()].find(({ payload }) => server.calls.some(({ id }) => id === payload));
    if (!notice?.payload) return false;
    phone.isTouched();
    for (const call of server.calls) if (call.id === notice.payload) call.isKnownToHer = true;
    CallNotifications.instance.pressed.next({ action, callId: notice.payload });
    return 'on the notification';
  };
  const onItsPage = () => (somebodyLooks() && CallPage.isOpen ? ongoing.flow : null);
  const ringingPage = () => (onItsPage()?.stage === 'ringing' ? ongoing.flow : null);
  const isCalled = () => server.begin({ isIncoming: true, isGroup: any([false, false, true]) })?.id ?? false;
  const othersLeave = () => {
    const { current } = server;
    for (const other of current?.others ?? []) current?.leave(other);
    return current?.id ?? false;
  };
  const answer = () => {
    const flow = ringingPage();
    if (!flow) return press('answer');
    void flow.answer();
    return 'on the page';
  };
  const putAway = () => (somebodyLooks() ? phone.isPutAway() : false);
  const look = () => (somebodyLooks() ? false : phone.isLookedAt());
  const offer = () => AppNotifications.instance.showing.value.find(({ message }) => /^Go back/.test(message));
  return {
    isCalled,
    isCalledAgain: isCalled,
    isCalledOnceMore: isCalled,
    othersLeave,
    othersLeaveAgain: othersLeave,
    otherAnswers() {
      const { current } = server;
      const other = current?.others.find(({ state }) => state === 'ringing');
      if (!current || !other) return false;
      current.answer(other);
      return other.name;
    },
    usesHerOtherDevice() {
      const { current } = server;
      if (current?.ada.state !== 'ringing') return false;
      const how = any(['answer', 'leave'] as const);
      current.isKnownToHer = true;
      current.isElsewhere = how === 'answer';
      current[how](current.ada);
      return how;
    },
    answer,
    answerAgain: answer,
    decline() {
      const flow = ringingPage();
      if (!flow) return press('decline');
      void flow.hangUp();
      return 'on the page';
    },
    hangUp() {
      if (!onItsPage() && !phone.runs.call) return false;
      // It may ring here for a moment longer than it does for the server.
      for (const call of server.calls) if (call.id === ongoing.flow?.callId) call.isKnownToHer = true;
      return void ongoing.hangUp();
    },
    callMei: () => (somebodyLooks() ? void CallLauncher.confirmAndCall('Mei', 2) : false),
    callAGroup: () => (somebodyLooks() ? void CallLauncher.confirmAndStartGroup([2, 3]) : false),
    leaveThePage: () => (onItsPage()?.isUp ? dismissPushedPages() : false),
    putAway,
    putAwayAgain: putAway,
    lock: () => (somebodyLooks() ? phone.isPutAway({ isHidden: false }) : false),
    useAnotherApp: () => (somebodyLooks() ? phone.isPutAway({ isLocked: false }) : false),
    look,
    lookAgain: look,
    goBackToTheChannel: () => (offer() ? void offer()?.action?.run() : false),
    putTheOfferAway() {
      const card = offer();
      if (!card) return false;
      her.isOffByChoice = true;
      return putCardAway(card);
    },
    goToTheChannel() {
      if (!her.isOffByChoice || !somebodyLooks() || ongoing.flow) return false;
      her.isOffByChoice = false;
      return void life.goTo('Harbour');
    },
    loseTheLine: () => becomes(any(['none', 'dead', 'losesAnswers', 'gateway'])),
    haveALine: () => becomes('good'),
    haveALineAgain: () => becomes('good'),
    haveAnotherServer() {
      server.answersTake = any([50, 50, 400, 3000]);
      return `that takes ${server.answersTake} ms`;
    },
  };
}

/** The story of one life, if anything went wrong in it. */
async function live(seed: number): Promise<string> {
  const any = anyBy(seed);
  const began = Date.now();
  const story = [`Life ${seed}`];
  const wrong = new Set<string>();
  const note = (what: string) => story.push(`${((Date.now() - began) / 1000).toFixed(1)} ${what}`);

  const server = new CallServer(anyBy(-seed));
  getIt.clear();
  const account = await AccountInTest.start();
  account.answer = (path) => server.request(path);
  const life = await LifeOnTheChannels.begin();
  getIt.lazySingleton(SharedPrefsStorageService, () => account.store);
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () =>
    Object.assign(Object.create(null), {
      async requestRtcAdmission() {
        await pause(100);
        if (server.line !== 'good') throw new Error('There is no line.');
        return { decision: 'granted', admissionToken: 'token', signalingUrl: '' };
      },
    }),
  );
  vi.spyOn(Connectivity, 'current').mockImplementation(() => (server.line === 'none' ? 'none' : 'wifi'));
  vi.spyOn(CustomerFeaturePolicySnapshot.prototype, 'decision').mockReturnValue(
    Object.assign(Object.create(null), { allowed: true }),
  );

  const shade = shadeInTest();
  const phone = new Phone(note);
  phone.isLookedAt();
  const voices: CallVoice[] = [];
  vi.mocked(newCallClient).mockImplementation(() => {
    const voice = new CallVoice(server);
    voices.push(voice);
    return voice as never;
  });
  const missed: string[] = [];
  vi.spyOn(SystemNotices.instance, 'sayACallWasMissed').mockImplementation(async (who) => {
    note(`the phone tells of a missed call: ${who}`);
    return missed.push(who) > 0;
  });
  let saidToBeOffAt = Number.NEGATIVE_INFINITY;
  speakCuesWith(async (words) => {
    note(`the phone says "${words}"`);
    if (words.startsWith('You are on no channel')) saidToBeOffAt = Date.now();
    return true;
  });
  for (const question of ['place', 'startGroup', 'leaveToCall'] as const)
    vi.spyOn(callQuestions, question).mockImplementation(() => pause(500).then(somebodyLooks));
  vi.spyOn(callQuestions, 'leaveToAnswer').mockImplementation(() => pause(500).then(() => true));

  /** Its page stays for a moment after its end. */
  let shown: Call | undefined;
  /** What always holds. */
  const watch = () => {
    const { flow } = ongoing;
    const heard = voices.filter(({ isHeard }) => isHeard).length;
    if (heard > (flow?.isUp ? 1 : 0))
      wrong.add(`${heard} microphones are open, and a call is ${flow?.stage}`);
    if (flow && flow.stage !== 'ringing') {
      if (!somebodyLooks() && !phone.runs.call && !phone.runs.talk)
        wrong.add('Nothing keeps the app awake in a call');
      if (flow.stage !== 'answering' && life.where !== 'notOnAChannel')
        wrong.add('She is in a call and on a channel');
    }
    if (phone.hasRefused) wrong.add('Nothing has kept the app awake in her pocket');
    const isBack = life.where === 'Harbour';
    if (isBack && !somebodyLooks() && Date.now() - saidToBeOffAt < 5_000)
      wrong.add('She hears that she is on no channel, and is back at once');
    const isAsked = AppNotifications.instance.showing.value.some(({ message }) => /^Go back/.test(message));
    if (isAsked && (isBack || (flow && flow.stage !== 'ringing')))
      wrong.add('She is asked whether she goes back, and is there or in a call');
    if (flow) shown = server.calls.find(({ id }) => id === flow.callId);
    else if (!CallPage.isOpen) shown = undefined;
    if (!shown) return;
    shown.hasRung = true;
    shown.wasOnIt ||= flow?.isUp === true;
    if (somebodyLooks() || flow?.isUp) shown.isKnownToHer = true;
  };
  const passWatched = async (milliseconds: number) => {
    watch();
    for (let lived = 0; lived < milliseconds; lived += 250) {
      await pass(Math.min(250, milliseconds - lived));
      watch();
    }
  };
  const state = () => {
    const services = Object.entries(phone.runs).flatMap(([which, is]) => (is ? which : []));
    return `${life.where}, call: ${ongoing.flow?.stage ?? 'none'}, services: ${services.join('+') || 'none'}`;
  };

  // A small phone has room for one card.
  const hasRoomAgain = any([() => () => {}, () => AppNotifications.instance.showAtMost(1)])();
  IncomingCallWatch.of(account.visit).start(account.visit);
  await life.goTo('Harbour');
  await passWatched(3_000);
  note(`It begins | ${state()}`);
  const her = { isOffByChoice: false };
  const acts = actsOf({ server, phone, shade, voices, any, life, her });
  for (let step = 0; step < steps; ) {
    const act = any(Object.keys(acts));
    const how = acts[act]?.();
    if (how === false) continue;
    step++;
    note([act, how].filter((one) => typeof one === 'string').join(' '));
    await passWatched(any([10, 300, 900, 2_000, 4_000, 9_000, 20_000, 65_000]));
    note(`  ${state()}`);
  }

  // All is well again.
  server.answersTake = 50;
  acts.haveALine?.();
  // What was last said into a dead line is said again after 15 seconds.
  await passWatched(16_000);
  const { current } = server;
  if (
    current?.ada.state === 'joined' &&
    !current.isLost &&
    !current.isElsewhere &&
    ongoing.flow?.callId !== current.id
  )
    wrong.add('The others are in a call with nobody');
  acts.othersLeave?.();
  await passWatched(12_000);
  const place = any(['in a pocket', 'on a desk']);
  if (place === 'in a pocket') acts.putAway?.();
  else acts.look?.();
  await passWatched(20_000);
  note(`At rest, ${place} | ${state()}`);
  const held = {
    'a call': ongoing.flow,
    'the guard': !ActiveCallGuard.instance.canStartCall,
    'the service': phone.runs.call,
    [[...phone.sounds].join()]: phone.sounds.size > 0,
    'a notification': shade.size > 0,
    'its page': CallPage.isOpen,
  };
  for (const [what, is] of Object.entries(held)) if (is) wrong.add(`After all calls, there is still ${what}`);
  const belongs = her.isOffByChoice ? 'notOnAChannel' : 'Harbour';
  if (life.where !== belongs) wrong.add(`After all calls, she is ${life.where}, and belongs ${belongs}`);
  for (const { caller, isIncoming, hasRung, isKnownToHer, wasOnIt } of server.calls) {
    const told = missed.filter((who) => who === caller).length;
    if (told > 0 && wasOnIt) wrong.add(`She is told that she missed ${caller}, and was on it`);
    if (told > 1) wrong.add(`She is told ${told} times that she missed ${caller}`);
    if (isIncoming && hasRung && !isKnownToHer && told === 0)
      wrong.add(`She is never told that she missed ${caller}`);
  }

  phone.isLookedAt();
  await ongoing.flow?.step('end');
  account.visit.end();
  life.end();
  hasRoomAgain();
  dismissPushedPages();
  await pass(20_000);
  vi.clearAllTimers();
  return wrong.size > 0 ? [...story, ...wrong].join('\n  ') : '';
}

it('whoever calls or is called hears of it, and is back on their channel after it', async () => {
  ongoing.startListening();
  expect(await whatGoesWrong(12, live)).toBe('');
}, 3_600_000);
