import { BehaviorSubject, filter, merge, type Observable, pairwise, Subscription } from 'rxjs';
import { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import type { AppPermission } from '../../account/permissions/AppPermission.ts';
import { devicePermissions } from '../../account/permissions/devicePermissions.ts';
import { SessionKeeper } from '../../account/session/SessionKeeper.ts';
import { SessionRenewal } from '../../account/session/SessionRenewal.ts';
import { appCameBack } from '../../host/appLifecycle.ts';
import { audioDevicesChanged } from '../../host/channels/audioDevicesChanged.ts';
import { pause } from '../../network/pause.ts';
import { quietly } from '../../network/quietly.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { PttSessionServiceController } from '../../voice/PttSessionServiceController.ts';
import { joinedChannelId, noteJoinedChannel } from '../joinedChannelId.ts';
import { PresenceHeartbeat } from '../live/PresenceHeartbeat.ts';
import type { PttFloorControlState } from '../PttFloorControlState.ts';
import type { SosModel } from '../records/SosModel.ts';
import type { SocketRepository } from '../SocketRepository.ts';
import { OwnSos } from '../sos/OwnSos.ts';
import { hasWebRtc } from '../sound/hasWebRtc.ts';
import type { VoiceWay } from '../sound/VoiceWay.ts';
import { floorNotificationLine } from './floorNotificationLine.ts';
import { type ChannelLink, nextChannelLink } from './nextChannelLink.ts';
import { type PressEnd, type PressedOn, TalkPresses } from './TalkPresses.ts';

/** For the phone's word whether they want to leave. A later one still counts, but keeps nobody off their channel meanwhile. */
const waitsForThePhone = 5_000;

/** The service must have noticed that the old connection is gone. */
const switchTakes = 900;

/** Where a press came from. */
export type PttInputSource = 'ui' | 'hardware' | 'service' | 'notification';

/** On the way to a channel, on it, and off it again. */
export type SocketState =
  | { kind: 'SocketInitial' | 'SocketReconnecting' }
  /** `isTheirWish`: they have chosen the channel. Otherwise the app takes them there. */
  | { kind: 'SocketConnecting'; isTheirWish: boolean }
  | { kind: 'SocketJoining'; displayName: string }
  /** `joined` is false as long as a session that the phone has kept is being taken up. */
  | { kind: 'SocketJoinedRoom'; joined: boolean }
  | { kind: 'SocketError'; message: string }
  | { kind: 'LeaveState'; isTheirWish: boolean };

/**
 * The person's channel, for the whole app: screens, keys and the phone's own service say here what they want, and draw
 * what they find. What only passes by on a channel (messages, notices, who comes and goes) the session tells itself.
 */
export class SocketBloc {
  readonly state = new BehaviorSubject<SocketState>({ kind: 'SocketInitial' });
  readonly channelLink = new BehaviorSubject<ChannelLink>('notOnAChannel');
  /** Everybody on the channel who calls for help, the latest first: where room is short, the last names are cut off. */
  readonly sosCalls = new BehaviorSubject<readonly SosModel[]>([]);

  private readonly session: SocketRepository;
  private readonly store: SharedPrefsStorageService;
  private readonly presses: TalkPresses;
  private readonly following = new Subscription();
  private chosen = 0;
  /** Goes up with everything that the person wants anew. What was under way before comes to nothing. */
  private wish = 0;
  private restoring: Promise<void> | null = null;
  /** How many attempts are under way that may bring them onto a channel. */
  private settingOut = 0;
  private isLeaving = false;

  constructor(session: SocketRepository, store: SharedPrefsStorageService) {
    this.session = session;
    this.store = store;
    this.presses = new TalkPresses(session, store);
    for (const subscription of [
      session.joinedRoom.subscribe(() => this.joined()),
      session.disconnected.subscribe(() => this.connectionLost()),
      session.soundLost.subscribe(() => this.soundLost()),
      session.voiceWay.pipe(pairwise()).subscribe(([before, now]) => this.wayChanged(before, now)),
      session.closed.subscribe(() => this.sessionClosed()),
      session.floorControl.subscribe((floor) => this.presses.floorChanged(floor)),
      AudioRouteController.instance.headsets.subscribe((now) => this.presses.headsetsChanged(now)),
      session.whisperToMe.pipe(filter(Boolean)).subscribe(() => AudioPlayerHelper.playWhisper()),
      merge(appCameBack, audioDevicesChanged).subscribe(() => this.makeSureItIsAwake()),
      devicePermissions.allowed.subscribe((permission) => this.makeSureItIsAwake(permission)),
      merge(session.sosStarted, session.sosEnded).subscribe((calls) =>
        this.sosCalls.next(calls.toReversed()),
      ),
      session.ownSos.subscribe((sos) => this.ownSosChanged(sos)),
      this.changes.subscribe(() => this.showOnTheNotice()),
    ]) {
      this.following.add(subscription);
    }
  }

  /** Whether this person presses to talk. */
  get talk(): Pick<
    TalkPresses,
    'isOn' | 'isHeldOnAHeadset' | 'over' | 'hasJustEndedByItself' | 'sayItHasEnded' | 'howItEnded' | 'whyNot'
  > {
    return this.presses;
  }

  /** After each, whoever tells how the channel stands looks again: the phone's notice, the talk screen, a question. */
  get changes(): Observable<unknown> {
    const { session } = this;
    return merge(
      this.channelLink,
      this.floor,
      this.sosCalls,
      ...Object.values(session).filter((one) => one instanceof BehaviorSubject),
      session.ownWhisper,
      AudioRouteController.instance.changes,
    );
  }

  /** Goes up with each channel that they choose. */
  get choices(): number {
    return this.chosen;
  }

  get callersCutOff(): readonly SosModel[] {
    return this.session.callersCutOff;
  }

  /** This person's own call for help. */
  get ownSos(): BehaviorSubject<OwnSos> {
    return this.session.ownSos;
  }

  /** Who may speak now. */
  get floor(): BehaviorSubject<PttFloorControlState> {
    return this.presses.floor;
  }

  get voiceWay(): BehaviorSubject<VoiceWay> {
    return this.session.voiceWay;
  }

  get isAlone(): BehaviorSubject<boolean> {
    return this.session.isAlone;
  }

  /** Somebody talks by a key or a headset: the talk button shows it. */
  get pressedElsewhere(): BehaviorSubject<boolean> {
    return this.presses.pressedElsewhere;
  }

  /** They are on one, or on the way there, or the app is about to set out with them. */
  get mayComeOntoAChannel(): boolean {
    return this.settingOut > 0 || this.channelLink.value !== 'notOnAChannel';
  }

  /** A call for help waits until it is clear whether this leads them onto a channel. */
  async whileTheySetOut<T>(setOut: () => Promise<T>): Promise<T> {
    this.settingOut += 1;
    try {
      return await setOut();
    } finally {
      this.settingOut -= 1;
      this.noteWhetherAChannelComes();
    }
  }

  /**
   * From wherever they are. Each channel needs a connection of its own, made with an admission for it. `SocketJoinedRoom`
   * tells when they are there. Whoever has not chosen the channel takes their call for help along.
   */
  goTo(room: string, displayName: string, { isTheirWish = true } = {}): void {
    const wish = ++this.wish;
    const isWanted = () => wish === this.wish;
    const leavesAnother = this.channelLink.value !== 'notOnAChannel';
    if (isTheirWish) this.chosen += 1;
    this.presses.startOver({ isTheirWish });
    noteJoinedChannel(this.store, '');
    if (leavesAnother) this.session.closeSocketForSwitch({ isTheirWish });
    void this.store.removeKey('socket_id');
    this.keep('active_channel_id', room);
    this.keep('display_name', displayName);
    this.tell({ kind: 'SocketConnecting', isTheirWish });

    const arrive = async () => {
      if (leavesAnother) await pause(switchTakes);
      await this.admitAndConnect(room, isWanted);
      if (!isWanted()) return;
      // Another network has taken the connection away again.
      if (this.session.socketId === null) return this.lookForTheChannel();
      this.tell({ kind: 'SocketJoining', displayName });
      void this.session.joinRoom(room, displayName);
    };
    arrive().catch((error) => {
      if (!isWanted()) return;
      // Whoever is led there or calls for help isn't told of one failure: the search alone decides that it is in vain.
      const mustGetThere = !isTheirWish || OwnSos.isUnderWay(this.ownSos.value);
      if (mustGetThere || (leavesAnother && isPassing(error))) this.lookForTheChannel();
      else this.tell({ kind: 'SocketError', message: whyNotConnected(error) });
    });
  }

  /** Tries to join the chosen one, as after a break, until the person is there, leaves, or is refused for good. */
  lookForTheChannel(): void {
    this.wish += 1;
    const room = this.stored('active_channel_id');
    noteJoinedChannel(this.store, room);
    void this.keepTheAppAwake();
    this.takeUp(room);
    this.tell({ kind: 'SocketReconnecting' });
  }

  /** On a channel, or on the way there. False where the phone does not. */
  keepTheAppAwake(): Promise<boolean> {
    return PttSessionServiceController.instance.startSession(this.channelName, this.noticeLine);
  }

  /** The phone may have ended what keeps the app awake, or may let it begin only now. On a new channel, it begins as they arrive. */
  private makeSureItIsAwake(allowed?: AppPermission): void {
    const isOnAChannel = this.channelLink.value !== 'notOnAChannel' && joinedChannelId(this.store) !== '';
    if (!isOnAChannel) return;
    // Until then, nobody was asked for the notifications that the phone's service needs, too.
    if (allowed === 'microphone') void this.keepTheAppAwake();
    else void PttSessionServiceController.instance.makeSureItRuns();
  }

  /** A page that begins takes up the channel that was kept for it. Where none was kept, it is left. */
  restoreJoinedSession(): Promise<void> {
    this.restoring ??= this.restore().finally(() => {
      this.restoring = null;
    });
    return this.restoring;
  }

  private async restore(): Promise<void> {
    const phone = PttSessionServiceController.instance;
    const { wish, choices } = this;
    const wasCalling = OwnSos.isOn(this.ownSos.value);
    let isLate = false;
    const leaving = phone.consumePendingLeaveRequest().then((mustLeave) => {
      // They may have set out for a channel since, or call for help on the one that was taken up.
      const hasMovedOn = choices !== this.choices || (isLate && OwnSos.isUnderWay(this.ownSos.value));
      if (mustLeave && !hasMovedOn) this.leave();
    });
    await quietly(() => leaving, waitsForThePhone);
    isLate = true;
    if (wish !== this.wish || this.channelLink.value !== 'notOnAChannel') return;
    const [room, name] = [joinedChannelId(this.store), this.stored('display_name')];
    // Where a browser has lost WebRTC since, none would ever come back.
    const isKept = (await phone.restoreActiveSession()) && hasWebRtc();
    if (wish !== this.wish) return;
    if (isKept && room && name) {
      this.takeUp(room);
      this.tell({ kind: 'SocketJoinedRoom', joined: false });
    } else if (!isKept) {
      if (room && name) this.leave({ isTheirWish: false });
      // However long ago that was: only they know whether they still need help.
      if (wasCalling) this.session.sos.noChannelComes();
    }
  }

  private takeUp(room: string): void {
    this.session.restoreJoinedSessionSnapshot(this.stored('display_name'), room);
    void this.session.ensureChannelSession();
  }

  /** The person looks at the app again. */
  appCameForeground(): void {
    this.showOnTheNotice();
    SessionKeeper.instance.onResumed();
    void this.session.ensureChannelSession();
  }

  /** Brings the phone's notice up to date: it is all that somebody reads with their phone locked. */
  showOnTheNotice(): void {
    if (this.channelLink.value === 'notOnAChannel') return;
    PttSessionServiceController.instance.updateStatus(this.noticeLine, this.channelName);
  }

  /** The organisation has given their channel another name, which is stored by now. */
  channelIsRenamed(): void {
    this.tellTheServerWhereTheyAre();
    this.showOnTheNotice();
  }

  leave({ isTheirWish = true } = {}): void {
    this.wish += 1;
    // While it is still known which channel the floor belongs to.
    this.presses.startOver({ isTheirWish });
    noteJoinedChannel(this.store, '');
    void this.store.removeKey('socket_id');
    this.isLeaving = true;
    this.session.leaveChannel();
    this.isLeaving = false;
    void PttSessionServiceController.instance.stopSession();
    this.tell({ kind: 'LeaveState', isTheirWish });
  }

  /** A press to talk begins. Whether the microphone opens is up to the rules and the service. */
  startRecord(source: PttInputSource, on?: PressedOn): void {
    this.presses.start(source, on);
  }

  /** The press to talk ends, and closes the microphone. True where the finger has yet to be told that nobody heard them. */
  stopRecord(source: PttInputSource, how?: PressEnd): boolean {
    return this.presses.stop(source, how);
  }

  /** For a button that is tapped, not held. */
  togglePtt(source: PttInputSource): void {
    this.presses.toggle(source);
  }

  /** Without a countdown. `join` brings whoever is on no channel onto one; else one that the phone has kept is taken up. */
  userSosStart({ join }: { join?: () => Promise<void> } = {}): void {
    if (join) void this.bringThem(join);
    void this.session.sos.sosStart();
  }

  userSosEnd(): void {
    void this.session.sos.sosEnd();
  }

  sendHandStatus(isRaised: boolean): void {
    const { session } = this;
    session.handleStatus(
      joinedChannelId(this.store),
      this.stored('display_name'),
      this.stored('socket_id'),
      isRaised,
    );
  }

  close(): void {
    this.following.unsubscribe();
    for (const subject of [this.state, this.channelLink, this.sosCalls, this.floor, this.pressedElsewhere]) {
      subject.complete();
    }
  }

  private ownSosChanged(sos: OwnSos): void {
    // Else the end of the press would close the microphone for the SOS too.
    if (sos.kind === 'sending' || sos.kind === 'live') this.presses.end({ byItself: false });
    if (sos.kind === 'sending') void this.soundTheAlarm();
    if (OwnSos.isOn(sos)) void this.bringThem(() => this.restoreJoinedSession());
  }

  private async soundTheAlarm(): Promise<void> {
    await AudioRouteController.instance.beforeASoundOverMedia();
    if (OwnSos.isOn(this.ownSos.value)) AudioPlayerHelper.playAlert();
  }

  private async bringThem(join: () => Promise<void>): Promise<void> {
    if (this.mayComeOntoAChannel) return;
    await quietly(() => this.whileTheySetOut(join));
  }

  private noteWhetherAChannelComes(): void {
    const phone = PttSessionServiceController.instance;
    if (this.mayComeOntoAChannel) return;
    this.session.sos.noChannelComes();
    // The phone's service would go on catching the talk keys, or the app on telling them how to keep the channel.
    if (phone.runs.value || phone.lacksNotices.value) void phone.stopSession();
  }

  /** A session that has ended is renewed without a word, once. */
  private async admitAndConnect(room: string, isWanted: () => boolean): Promise<void> {
    const attempt = async () => {
      if (isWanted()) await this.session.requestRtcAdmission(room);
      if (isWanted()) await this.session.connect();
    };
    try {
      await attempt();
    } catch (error) {
      const isRenewed = isExpiredSession(error) && (await SessionRenewal.renew()) === 'renewed';
      if (!isRenewed) throw error;
      await attempt();
    }
  }

  private wayChanged(before: VoiceWay, now: VoiceWay): void {
    if (now === 'blocked') this.soundLost();
    else if (before === 'blocked' && now !== 'closed' && this.channelLink.value === 'reconnecting') {
      // Not `joined`: what the join said of the floor still holds.
      this.isOnTheChannel(true);
    }
  }

  private joined(): void {
    // The service answers each rejoin, also on a network that lets no sound through.
    if (this.voiceWay.value === 'blocked' && this.channelLink.value === 'reconnecting') return;
    this.presses.startOver();
    this.isOnTheChannel(true);
  }

  private isOnTheChannel(joined: boolean): void {
    this.tell({ kind: 'SocketJoinedRoom', joined });
    void this.keepTheAppAwake();
  }

  /** On the way to a channel, nobody can talk there yet. */
  private get noticeLine(): string {
    if (this.channelLink.value === 'onTheChannel')
      return floorNotificationLine(this.floor.value, this.session, this.store);
    return NoticeWords.text('notice.onChannel.reconnecting');
  }

  /** The session looks for it by itself. */
  private connectionLost(): void {
    if (this.channelLink.value !== 'notOnAChannel') this.tell({ kind: 'SocketReconnecting' });
  }

  /** Whoever is still on their way to the channel has lost nothing yet. */
  private soundLost(): void {
    if (this.channelLink.value === 'onTheChannel') this.connectionLost();
  }

  /** Whatever closed it: the person is off the channel, and the screen and the phone must not say otherwise. */
  private sessionClosed(): void {
    if (!this.isLeaving && this.channelLink.value !== 'notOnAChannel') {
      this.leave({ isTheirWish: false });
    }
  }

  private tell(state: SocketState): void {
    this.channelLink.next(nextChannelLink(this.channelLink.value, state));
    this.tellTheServerWhereTheyAre();
    this.state.next(state);
    this.noteWhetherAChannelComes();
  }

  private tellTheServerWhereTheyAre(): void {
    const { value: link } = this.channelLink;
    const isThere = link === 'onTheChannel' || link === 'reconnecting';
    PresenceHeartbeat.instance.standingOn(isThere ? this.channelName : '');
  }

  private get channelName(): string {
    return this.stored('active_channel_name') || joinedChannelId(this.store);
  }

  private stored(key: PlainKey): string {
    return this.store.getStringValue(key)?.trim() ?? '';
  }

  /** At once in memory. The disk follows in its own time. */
  private keep(key: PlainKey, value: string): void {
    if (value !== this.store.getStringValue(key)) void this.store.setStringValue(key, value);
  }
}

const isExpiredSession = (error: unknown): boolean =>
  error instanceof AccountRepositoryException && error.means.about === 'theSession';

const isPassing = (error: unknown): boolean =>
  !(error instanceof AccountRepositoryException) || error.means.holds === 'forNow';

function whyNotConnected(error: unknown): string {
  return error instanceof AccountRepositoryException ? error.message : t('ptt.voiceUnavailable');
}
