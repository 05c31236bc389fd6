/*
 * Plays a person's life on four channels for tests: a simulated voice service stands below a real
 * `SocketBloc` and `ChannelTuning`, and the test acts as person, manager and network. Service,
 * bloc and tuning are made anew with each page, while the store and the channel list live on. What
 * the service decides reaches the tuning through the session's events and its two refusal hooks.
 * Everything takes time by timers, so a test has to switch on vitest's fake timers and move them
 * on itself.
 */
import { BehaviorSubject } from 'rxjs';
import { vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { turnOf, turnsOf } from '../../calls/interruptions/turnOf.ts';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import type { ChannelListState } from '../../channel/bloc/ChannelListBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { joinedChannelId, noteJoinedChannel } from '../../channel/joinedChannelId.ts';
import { leaveChannelThatWasTakenAway } from '../../channel/list/leaveChannelThatWasTakenAway.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import type { SocketRepository } from '../../channel/SocketRepository.ts';
import { refuse } from '../../channel/session/Admission.ts';
import { SessionEvents } from '../../channel/session/SessionEvents.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { nextOwnSos, type OwnSosEvent } from '../../channel/sos/ownSosSteps.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { pause } from '../../network/pause.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { putCardAway } from '../../ui/toasts/cardsInTime.fixture.ts';
import { PttSessionServiceController } from '../../voice/PttSessionServiceController.ts';
import { ChannelTuning } from '../ChannelTuning.ts';

/** Gate takes no call for help. */
export const names = ['Harbour', 'Gate', 'Summit', 'Lake'] as const;
export type Name = (typeof names)[number];

/**
 * Counted from one: Harbour is c1 and Gate is c2.
 */
export const idOf = (name: Name) => `c${names.indexOf(name) + 1}`;
const entityOf = (name: Name): ChannelEntity =>
  ChannelEntity.fromRow({
    id: names.indexOf(name) + 1,
    name,
    remote_channel_id: idOf(name),
    can_listen: 1,
    can_speak: 1,
    can_send_sos: name === 'Gate' ? 0 : 1,
  });

const looksAgainEvery = 5_000;
/**
 * How long an SOS may stay `sending` before the service steps it on with `takesLong`.
 */
const sosTakesLong = 15_000;

/** Lets people on or not, and goes on looking for a channel that was lost, as the real session does. */
class VoiceService {
  /**
   * These stand until a test takes them out, unlike `refusesTheNextConnection`, which is used up
   * by one attempt.
   */
  readonly refusals = new Map<Name, 'forNow' | 'forGood'>();
  hasANetwork = true;
  /** In milliseconds, until it has decided whether to let somebody on. */
  decidesWithin = 200;
  /** Why the next connection is refused, though the admission for it was granted. */
  refusesTheNextConnection: string | null = null;
  /** It takes every question, and answers none. */
  isSilent = false;
  readonly session: SocketRepository;
  private readonly store: SharedPrefsStorageService;
  private readonly events = new SessionEvents();
  /**
   * The room the service keeps looking for. Null ends the search: a look that finds it null does
   * nothing.
   */
  private wanted: string | null = null;
  private isThere = false;
  private socketId: string | null = null;
  private connections = 0;
  /**
   * Ends the wait of the connection attempt under way. Once that attempt is over, calling it
   * changes nothing.
   */
  private interrupt = () => {};
  private again: ReturnType<typeof setTimeout> | undefined;
  private unanswered: ReturnType<typeof setTimeout> | undefined;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
    const socketId = () => this.socketId;
    // The spread copies references, so the session and `events` share the same subjects: what the
    // service emits on one is heard on the other.
    this.session = {
      ...noSocketRepository,
      ...this.events,
      // A getter, since a plain field would keep the null of this moment. Inside it `this` is the
      // session, hence the arrow function from above.
      get socketId() {
        return socketId();
      },
      requestRtcAdmission: (channel) => this.admit(channel),
      connect: () => this.connect(),
      joinRoom: (room) => this.join(room),
      leaveChannel: () => {
        this.comeOff('leftChannel');
        this.events.closed.next();
      },
      // Unlike `leaveChannel` this emits no `closed`. A switch that was not their wish leaves an
      // SOS in doubt and doesn't end it as a departure.
      closeSocketForSwitch: ({ isTheirWish }) => {
        this.dropTheConnection();
        this.comeOff(isTheirWish ? 'leftChannel' : 'inDoubt');
      },
      restoreJoinedSessionSnapshot: (_name, room) => {
        this.wanted = room;
        this.isThere = false;
      },
      ensureChannelSession: async () => {
        if (this.wanted && !this.isThere) this.lookIn(1_000);
      },
      sos: {
        ...noSocketRepository.sos,
        sosStart: async () => this.sos('goOut'),
        noChannelComes: () => this.sos('noChannelComes'),
      },
    };
  }

  /** Another one, or none. */
  networkChanges({ to }: { to: 'another' | 'none' }): void {
    // The connection is lost even when another network takes over. Whoever wants a room is looked
    // for again after a second; for anybody else nothing is announced.
    this.hasANetwork = to === 'another';
    this.dropTheConnection();
    if (!this.wanted) return;
    this.isThere = false;
    this.sos('inDoubt');
    this.events.disconnected.next();
    this.lookIn(1_000);
  }

  /**
   * Every step of the SOS in the service goes through here. An event that leaves the kind as it is
   * emits nothing and lets a running 15 second wait go on; any change of kind ends that wait.
   */
  sos(event: OwnSosEvent): void {
    const { ownSos } = this.events;
    const kind = nextOwnSos(ownSos.value.kind, event);
    if (kind === ownSos.value.kind) return;
    clearTimeout(this.unanswered);
    if (kind === 'sending') this.unanswered = setTimeout(() => this.sos('takesLong'), sosTakesLong);
    ownSos.next(kind === 'notSent' ? { kind, why: '' } : { kind });
  }

  private comeOff(sos: OwnSosEvent): void {
    clearTimeout(this.again);
    this.wanted = null;
    this.isThere = false;
    this.sos(sos);
  }

  private dropTheConnection(): void {
    this.socketId = null;
    this.interrupt();
  }

  private async admit(channel: string): Promise<void> {
    const answers = () => this.hasANetwork && !this.isSilent;
    // With an answer to give this takes 200 ms by default, else 8 seconds. Whether it can answer
    // is asked again afterwards: a network lost during the pause still ends in a timeout, and one
    // that is back by the end of the 8 seconds still gets a decision.
    await pause(answers() ? this.decidesWithin : 8_000);
    if (!answers()) refuse('timeout');
    const refusal = this.refusals.get(names.find((name) => idOf(name) === channel) ?? 'Harbour');
    if (refusal) refuse(refusal === 'forGood' ? 'customer_channel_denied' : 'channel_denied');
  }

  /** An attempt that is interrupted ends without an error, and without a connection. */
  private async connect(): Promise<void> {
    if (this.socketId) return;
    let isInterrupted = false;
    await new Promise<void>((resolve) => {
      this.interrupt = () => {
        isInterrupted = true;
        resolve();
      };
      setTimeout(resolve, 300);
    });
    // Returns as if all were well, but `socketId` is still null. A `join` that follows sees that
    // and looks again later.
    if (isInterrupted) return;
    if (!this.hasANetwork) refuse('timeout');
    const refusal = this.refusesTheNextConnection;
    // Cleared before it is thrown, so the attempt after this one can succeed. Without a network
    // the timeout comes first and the refusal is kept for later.
    this.refusesTheNextConnection = null;
    if (refusal) refuse(refusal);
    this.connections += 1;
    this.socketId = `socket-${this.connections}`;
  }

  private async join(room: string): Promise<void> {
    // Set before the connection is checked, so that a room that can't be joined now is still
    // looked for, 5 seconds later.
    this.wanted = room;
    if (!this.socketId || this.isSilent) return this.lookIn(looksAgainEvery);
    await pause(100);
    // During the pause they may have left, chosen another room, been let on by another attempt or
    // lost the connection.
    if (this.wanted !== room || this.isThere || !this.socketId) return;
    this.isThere = true;
    noteJoinedChannel(this.store, room);
    void this.store.setStringValue('socket_id', this.socketId);
    this.events.joinedRoom.next();
    if (!OwnSos.isOn(this.events.ownSos.value)) return;
    // An SOS that is on goes into doubt with each new arrival, and then has the answer of this
    // room: c2 refuses it, the others grant it.
    this.sos('inDoubt');
    this.sos(room === idOf('Gate') ? 'refused' : 'granted');
  }

  /**
   * There is one timer for the next look, and a later call replaces the earlier one.
   */
  private lookIn(wait: number): void {
    clearTimeout(this.again);
    this.again = setTimeout(() => void this.look(), wait);
  }

  private async look(): Promise<void> {
    const { wanted } = this;
    if (!wanted || this.isThere) return;
    // The next look is set before this one starts, so that a failure needs no timer of its own. At
    // 14 seconds it lies beyond the 8 that an unanswered admission takes.
    this.lookIn(looksAgainEvery + 9_000);
    const isStill = () => wanted === this.wanted && !this.isThere;
    try {
      await this.admit(wanted);
      if (isStill()) await this.connect();
      if (isStill()) await this.join(wanted);
    } catch (error) {
      // An answer about a room they have left meanwhile must not reach the tuning as a refusal of
      // the one they are on now.
      if (!isStill() || !(error instanceof AccountRepositoryException)) return;
      const { about, holds } = error.means;
      if (holds === 'forGood') {
        // No further look follows a refusal for good. The timer goes first, since the hook may set
        // out for another channel and start a new one.
        clearTimeout(this.again);
        this.session.onRejoinRefused?.(error);
      } else if (about === 'theChannel' && OwnSos.isOn(this.events.ownSos.value)) {
        // A refusal for now is reported only during an SOS. Otherwise the looks simply go on.
        this.session.onSosKeptOut?.();
      }
    }
  }
}

export const afterACall = ['goes back', 'has the phone in her pocket', 'does nothing', 'stays off'] as const;
export type AfterACall = (typeof afterACall)[number];

/** Ada on her channels, with a manager, a voice service and a network that may do anything. */
export class LifeOnTheChannels {
  readonly store: SharedPrefsStorageService;
  service!: VoiceService;
  session!: SocketBloc;
  tuning!: ChannelTuning;
  /** What she was asked. She agrees to everything. */
  readonly asked: string[] = [];
  /** Whether she may use her microphone is clear after so many milliseconds. */
  checksTake = 0;
  private readonly list: BehaviorSubject<ChannelListState>;
  private open: readonly Name[] = names;

  private constructor(store: SharedPrefsStorageService) {
    this.store = store;
    // Starts as loading, so the first page begins without knowing its channels, until
    // `theListComes`.
    this.list = new BehaviorSubject<ChannelListState>({ channels: [], isLoading: true, failure: null });
    this.thePageBegins();
  }

  /** With her four channels on the list, and on none of them. */
  static async begin(): Promise<LifeOnTheChannels> {
    const store = await memoryPrefs();
    // Everything is allowed there.
    await store.setStringValue('active_server_id', 'local_mock');
    await store.setStringValue('display_name', 'Ada');
    vi.spyOn(PttSessionServiceController.instance, 'startSession').mockResolvedValue(true);
    AppNotifications.instance.hostIsPresent();
    AppNotifications.instance.clear();
    // This guard, the notifications and the lifecycle are shared by the whole process, and would
    // carry over from an earlier test.
    ActiveCallGuard.instance.reset();
    appLifecycle.next('resumed');
    const life = new LifeOnTheChannels(store);
    life.theListComes();
    return life;
  }

  /**
   * The page is gone in the middle of whatever there was, and another one begins on what it has stored. `isKept`: by the
   * phone, or for a window that is only loaded again.
   */
  async loadThePageAnew({
    whose = 'ada',
    listTakes = 0,
    isKept = false,
    meanwhile,
  }: {
    whose?: string;
    listTakes?: number;
    isKept?: boolean;
    /**
     * Runs between the two pages, to change what the new one will find in the store.
     */
    meanwhile?: (store: SharedPrefsStorageService) => unknown;
  } = {}): Promise<void> {
    const { list, store } = this;
    // Room and SOS are read before `end`, which leaves the channel and so takes both away. A page
    // that is swept away leaves nothing, so the room is noted again afterwards.
    const room = joinedChannelId(store);
    const sos = this.session.ownSos.value;
    this.end();
    noteJoinedChannel(store, room);
    await meanwhile?.(store);
    ActiveCallGuard.instance.reset();
    list.next({ ...list.value, isLoading: true });
    vi.spyOn(PttSessionServiceController.instance, 'restoreActiveSession').mockResolvedValue(isKept);
    this.thePageBegins(whose, sos);
    await vi.advanceTimersByTimeAsync(0);
    // With `listTakes` at 0 the list still comes after the page has begun; with 3000 the page goes
    // three seconds on a list that is loading.
    if (listTakes > 0) setTimeout(() => this.theListComes(), listTakes);
    else this.theListComes();
  }

  end(): void {
    // The tuning closes before the session leaves. If it still heard that as her own wish, it
    // would clear the stored choice that the next page needs.
    this.tuning.close();
    this.session.leave();
    this.session.close();
    OneVoicePath.instance.forgetTheChannelLeft();
  }

  private thePageBegins(scopeId = 'ada', sos = OwnSos.none): void {
    const { store } = this;
    // A new service knows no refusals and has a network: whatever a test had set on the old one
    // has to be set again.
    this.service = new VoiceService(store);
    const { session } = this.service;
    this.session = new SocketBloc(session, store);
    // The old registrations have to go, or lookups could still reach the bloc of the page before.
    getIt.clear();
    getIt.lazySingleton(SocketBloc, () => this.session);
    const ask = (what: string) => async () => {
      this.asked.push(what);
      return true;
    };
    this.tuning = new ChannelTuning({
      scopeId,
      store,
      list: { state: this.list },
      session: this.session,
      remote: { reportConnectAction: async () => {} },
      questions: { leaveTheChannel: ask('leave'), switchTo: ask('switch'), endTheCall: ask('end the call') },
      permissions: {
        status: () => pause(this.checksTake).then(() => 'granted'),
        request: async () => 'granted',
        openSettings: async () => {},
      },
      turns: { turnOf, turnsOf },
    });
    session.onSosKeptOut = () => this.tuning.isKeptOut();
    session.onRejoinRefused = (refusal) => this.tuning.isRefused(refusal);
    // An SOS that was out comes back as `unconfirmed`, any other that was on as `sending`. It is
    // put on the subject directly, so the 15 seconds of `sos` don't run for it.
    if (OwnSos.isOn(sos)) session.ownSos.next({ kind: OwnSos.isOut(sos) ? 'unconfirmed' : 'sending' });
    // Not awaited, as opening may wait for a list that comes only after this method has returned.
    void this.tuning.open();
  }

  /** The name of her channel, or how she stands with it. */
  get where(): string {
    // On c3 this reads `Summit`. Off the channel, or in a room that is none of the four, it is the
    // link itself, such as `notOnAChannel`.
    const link = this.session.channelLink.value;
    return (
      (link === 'onTheChannel' && names.find((one) => idOf(one) === joinedChannelId(this.store))) || link
    );
  }

  get told(): string[] {
    return AppNotifications.instance.showing.value.map(({ message }) => message);
  }

  /** The way on, or the dial when she is on a channel already. */
  async goTo(name: Name): Promise<void> {
    // Neither way is awaited: it takes simulated time, which the test has to let pass before
    // `where` shows the new channel.
    if (this.where === 'notOnAChannel') void this.tuning.connect(idOf(name));
    else void this.tuning.pick(idOf(name));
    await vi.advanceTimersByTimeAsync(0);
  }

  async takeACall(): Promise<void> {
    await OneVoicePath.instance.takeTheVoiceForACall();
    ActiveCallGuard.instance.connected('7');
  }

  /** "Does nothing", as whoever isn't at their desk. */
  async hangUp(then: AfterACall): Promise<void> {
    // Older cards go first, so that the first one showing after the call is the offer to return.
    AppNotifications.instance.clear();
    // Hidden before the call ends, because whether somebody looks is decided at that moment. The
    // app comes to the front again only after the end of the call has been dealt with.
    if (then === 'has the phone in her pocket') appLifecycle.next('hidden');
    ActiveCallGuard.instance.reset();
    void OneVoicePath.instance.theCallEnded();
    const [offer] = AppNotifications.instance.showing.value;
    if (then === 'goes back') offer?.action?.run();
    if (offer && then === 'stays off') putCardAway(offer);
    await vi.advanceTimersByTimeAsync(0);
    appLifecycle.next('resumed');
  }

  callForHelp(): void {
    this.service.sos('goOut');
    // On a channel the call is granted at once. Elsewhere it stays as it went out until `join`
    // brings an answer or the wait runs out.
    if (names.some((name) => name === this.where)) this.service.sos('granted');
  }

  /** And offered: while she calls for help on a closed one, her dial has the channels from before. */
  isOpen(name: Name): boolean {
    return this.open.includes(name) && this.tuning.state.value.channels.some((one) => one.name === name);
  }

  /** The manager opens these, and closes all others. */
  onlyOpen(open: readonly Name[]): void {
    // Filtering `names` keeps the order of the four and drops doubles: reopening Harbour beside
    // Gate gives Harbour, Gate.
    this.open = names.filter((name) => open.includes(name));
    this.theListComes();
  }

  close(name: Name): void {
    this.onlyOpen(this.open.filter((one) => one !== name));
  }

  reopen(name: Name): void {
    this.onlyOpen([...this.open, name]);
  }

  /** The manager gives it another name. */
  rename(name: Name, newName: string): void {
    // The id stays, so Lake under a new name is still c4. The new name lasts until `theListComes`
    // next sends the names from above.
    const channels = this.open.map(entityOf);
    const renamed = channels.map((one) => (one.name === name ? { ...one, name: newName } : one));
    this.list.next({ channels: renamed, isLoading: false, failure: null });
  }

  theListComes(): void {
    this.list.next({ channels: this.open.map(entityOf), isLoading: false, failure: null });
  }

  /** The right to join channels at all. */
  async allowJoining(channel_join: boolean): Promise<void> {
    await AppPermissions.store(this.store, { channel_join });
    // The right is stored in any case, but nobody is taken off their channel while an SOS is under
    // way.
    if (channel_join || OwnSos.isUnderWay(this.session.ownSos.value)) return;
    leaveChannelThatWasTakenAway(this.store, (how) => this.session.leave(how));
  }
}
