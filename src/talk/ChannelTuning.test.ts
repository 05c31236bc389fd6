/*
 * Runs a real ChannelTuning against a fake session and an in-memory store, and checks which
 * channel somebody ends up on, what they are asked and what they are told. Tests push input
 * through shared subjects (the channel list, the own SOS, the turn for a call, the app lifecycle)
 * and through plain variables that the fakes read at the moment of use. The fake session answers
 * by changing its link and writing a log, which ChannelTuning turns into the state that the tests
 * compare. Time is faked, so waits pass only when a test settles them. The call guard, the notices
 * and the lifecycle are shared singletons, which is why setup and teardown put them back around
 * each test.
 */
import { BehaviorSubject, firstValueFrom, from, Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { LastAnswers } from '../account/requests/LastAnswers.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { SessionKeeper } from '../account/session/SessionKeeper.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import type { Turn } from '../calls/interruptions/turnOf.ts';
import { pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { OneVoicePath } from '../calls/OneVoicePath.ts';
import { OngoingCall } from '../calls/OngoingCall.ts';
import { type ChannelListState, notReadYet } from '../channel/bloc/ChannelListBloc.ts';
import { type ChannelLink, nextChannelLink } from '../channel/bloc/nextChannelLink.ts';
import { SocketBloc, type SocketState } from '../channel/bloc/SocketBloc.ts';
import { speakCuesWith } from '../channel/sayOutLoud.ts';
import { refuse } from '../channel/session/Admission.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import type { PermissionStatus } from '../host/channels/permissionsChannel.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { putCardAway } from '../ui/toasts/cardsInTime.fixture.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';
import { ChannelTuning } from './ChannelTuning.ts';

/**
 * The remote id is built from the number, so channel(2, 'Harbour') is 'c2' in the session log, in
 * pick() and in the stored active_channel_id. Names may repeat or change while the id stays.
 */
const channel = (id: number, name: string, canListen = 1, canSpeak = 1) =>
  ChannelEntity.fromRow({
    id,
    name,
    remote_channel_id: `c${id}`,
    can_listen: canListen,
    can_speak: canSpeak,
  });
/**
 * Called with no channels it means a list that is known to be empty. That differs from the empty
 * list with isLoading set that each test starts from, on which nothing may be decided yet.
 */
const loaded = (...channels: ChannelEntity[]): ChannelListState => ({
  channels,
  isLoading: false,
  failure: null,
});

/**
 * Yard comes first but may not be listened to, so a dial given all three lands on Harbour. Tests
 * rely on that to show that closed channels are passed over.
 */
const [yard, harbour, gate] = [channel(1, 'Yard', 0), channel(2, 'Harbour'), channel(3, 'Gate')];

let store: SharedPrefsStorageService;
let list: BehaviorSubject<ChannelListState>;
/**
 * May be a promise that does not settle, which plays a permission prompt that nobody has answered.
 */
let microphone: PermissionStatus | Promise<PermissionStatus>;
/** What the person answers to every question. */
let agrees: boolean | Promise<boolean>;
/**
 * Each question is noted as its kind and the channel's name, such as 'switch to Gate', in the
 * order of asking. joinHarbour() does not empty it.
 */
let asked: string[];
let tuning: ChannelTuning;
/**
 * Builds another tuning on the same store, list and session, which is how a test plays a restart
 * or a second start with stored values.
 */
let newTuning: () => ChannelTuning;
const remote = { reportConnectAction: vi.fn(async () => {}) };

/** Does at once what it is told, as far as the test lets it. */
class Session {
  readonly state = new BehaviorSubject<SocketState>({ kind: 'SocketInitial' });
  readonly channelLink = new BehaviorSubject<ChannelLink>('notOnAChannel');
  readonly log: string[] = [];
  readonly ownSos = new BehaviorSubject(OwnSos.none);
  readonly sosCalls = new BehaviorSubject([]);
  /**
   * Set to false, a join stays at 'connecting', because arrive() returns without telling anything.
   * Tests use it to hold somebody on the way.
   */
  answersJoins = true;
  /**
   * Counts journeys and leavings. An arrival that was scheduled under an older number is dropped,
   * so after goTo(c2) and then goTo(c3) within 900 ms just c3 is reached.
   */
  private wish = 0;
  /** The phone's service does. */
  staysAwake = true;

  tell(state: SocketState) {
    // The link moves before the state, so whoever reacts to the state already finds the matching
    // link. The step itself comes from the app's own nextChannelLink.
    this.channelLink.next(nextChannelLink(this.channelLink.value, state));
    this.state.next(state);
  }
  whileTheySetOut<T>(setOut: () => Promise<T>) {
    return setOut();
  }
  /** Another wish ends it. */
  goTo(room: string, name: string, { isTheirWish }: { isTheirWish: boolean }) {
    const wish = ++this.wish;
    // Must be read before the link turns to connecting below, or a first join would look like a
    // move. Being on the way to a channel counts as leaving one too.
    const leavesAnother = this.channelLink.value !== 'notOnAChannel';
    // A move by the person's own wish ends their call for help, while a move made for them leaves
    // it running. Tests tell the two apart by whether the SOS is still 'live' or 'unconfirmed'
    // after the move.
    if (leavesAnother && isTheirWish && OwnSos.isOut(this.ownSos.value))
      this.ownSos.next({ kind: 'stopped' });
    // The stored room is empty while on the way and is written again on arrival.
    void store.removeKey('room_name');
    this.log.push(`go to ${room} as ${name}`);
    this.tell({ kind: 'SocketConnecting', isTheirWish });
    const arrive = () => {
      // Checked on arrival and not on departure, since a newer wish, a leave() or a changed
      // answersJoins may come in between.
      if (wish !== this.wish || !this.answersJoins) return;
      void store.setStringValue('room_name', room);
      this.tell({ kind: 'SocketJoinedRoom', joined: true });
    };
    // A move from one channel to another takes 900 ms, hence the many settle(900) calls. A first
    // join arrives within the call, so its result can be read without any wait.
    if (leavesAnother) setTimeout(arrive, 900);
    else arrive();
  }
  /**
   * Called bare by a test, it plays leaving by the phone's own notice, because ChannelTuning has
   * not asked for it. Calls by ChannelTuning land in the same log.
   */
  leave({ isTheirWish = true } = {}) {
    // Makes an arrival that is still due outdated, so somebody who leaves between two channels is
    // not brought onto the second one afterwards.
    this.wish += 1;
    this.log.push('leave');
    void store.removeKey('room_name');
    this.tell({ kind: 'LeaveState', isTheirWish });
  }
  /**
   * Takes the channel from the store instead of an argument, so the logged id also shows what
   * ChannelTuning has stored as the choice. It stays at reconnecting and does not arrive.
   */
  lookForTheChannel() {
    this.log.push(`look for ${store.getStringValue('active_channel_id')}`);
    void store.setStringValue('room_name', store.getStringValue('active_channel_id') ?? '');
    this.tell({ kind: 'SocketReconnecting' });
  }
  async keepTheAppAwake() {
    return this.staysAwake;
  }
  async restoreJoinedSession() {}
  channelIsRenamed() {}
}
let session: Session;
let turn: Subject<Turn>;
/**
 * A plain Subject does not keep its last value, so it is held here for turnOf(), while turnsOf()
 * passes on the changes.
 */
let turnNow: Turn;

const told = () => AppNotifications.instance.showing.value.map(({ message }) => message);
/**
 * Reads as the dial and the link, for instance 'Harbour, connecting'. With nothing on the dial the
 * name is empty, which gives ', notOnAChannel'.
 */
const shown = () => `${tuning.state.value.selected}, ${tuning.state.value.link}`;
/**
 * Without an argument it lets pending promises and timers that are already due run, and moves the
 * clock no further.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

beforeEach(async () => {
  // Comes before anything is built, so that timers started by the tuning or the session already
  // run on the faked clock.
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  remote.reportConnectAction.mockClear();
  AppNotifications.instance.hostIsPresent();
  AppNotifications.instance.clear();
  store = await memoryPrefs();
  // The spaces are deliberate: the session log expects 'as Ada', so the name has to be trimmed
  // before it is used for joining.
  await store.setStringValue('display_name', ' Ada ');
  // Everything is allowed there.
  await store.setStringValue('active_server_id', 'local_mock');
  list = new BehaviorSubject<ChannelListState>({ channels: [], isLoading: true, failure: null });
  microphone = 'granted';
  agrees = true;
  asked = [];
  session = new Session();
  const ask = (what: string) => async (ownName: string) => {
    asked.push(`${what} ${ownName}`);
    // Read after the question is noted and returned from an async function, so a promise in agrees
    // keeps the question open until the test answers it.
    return agrees;
  };
  const questions = {
    leaveTheChannel: ask('leave'),
    switchTo: ask('switch to'),
    endTheCall: ask('end call'),
  };
  const permissions = {
    // Reads the variable at each call, so a test can change the microphone after the tuning has
    // been built.
    status: async () => microphone,
    request: async () => microphone,
    openSettings: async () => {},
  };
  turn = new Subject();
  // Subscribes before the first next(), because a Subject does not replay: the other way round
  // turnNow would miss 'now'.
  turn.subscribe((now) => {
    turnNow = now;
  });
  turn.next('now');
  newTuning = () =>
    new ChannelTuning({
      scopeId: 'ada',
      store,
      list: { state: list },
      session,
      remote,
      questions,
      permissions,
      turns: { turnOf: () => turnNow, turnsOf: () => turn },
    });
  // Code that looks up SocketBloc in the service registry gets the same session that the tuning
  // holds, so both see one link.
  getIt.lazySingleton(SocketBloc, () => session as never);
  tuning = newTuning();
  tuning.open();
});
afterEach(() => {
  // Closed first, while the services and the fake clock are still there, and before the lifecycle
  // is reset, so the old tuning does not react to the cleaning up.
  tuning.close();
  getIt.clear();
  appLifecycle.next('resumed');
  speakCuesWith(null);
  ActiveCallGuard.instance.reset();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function joinHarbour(): Promise<void> {
  list.next(loaded(yard, harbour, gate));
  await tuning.connect();
  // Empties the log in place, so expectations after this helper start behind the join of Harbour
  // and do not list 'go to c2 as Ada'.
  session.log.length = 0;
}

it('joins the channel on the dial and leaves it again', async () => {
  list.next(loaded(yard, harbour, gate));
  expect(shown()).toBe('Harbour, notOnAChannel');
  await tuning.connect();
  expect(session.log).toEqual(['go to c2 as Ada']);
  expect(shown()).toBe('Harbour, onTheChannel');
  // Goes well past the twelve seconds after which a join is given up, to show that a successful
  // join leaves no late failure notice behind.
  await settle(20_000);
  expect(told()).toEqual([]);
  tuning.disconnect();
  expect(shown()).toBe('Harbour, notOnAChannel');
  await tuning.connect('c3');
  expect(shown()).toBe('Gate, onTheChannel');
});

it('asks again what somebody may do who comes back after weeks, before it refuses them', async () => {
  await store.setStringValue('active_server_id', 'harbour');
  // The mocked refresh switches to the server where everything is allowed, so the join succeeds
  // just because rights were asked for again first. The second connect finds them known, so the
  // count stays at one.
  const asked = vi.spyOn(SessionKeeper.instance, 'refreshPolicy').mockImplementation(async () => {
    await store.setStringValue('active_server_id', 'local_mock');
  });
  list.next(loaded(harbour));
  await tuning.connect();
  expect([shown(), told()]).toEqual(['Harbour, onTheChannel', []]);
  tuning.disconnect();
  await tuning.connect();
  expect(asked).toHaveBeenCalledTimes(1);
});

it('joins the channel that the dial shows, whichever is stored', async () => {
  list.next(loaded(harbour, gate));
  // Written after the list has already put the dial on Harbour. The store then says c3 and the
  // dial c2, and the join has to follow the dial.
  await store.setStringValue('active_channel_id', 'c3');
  await tuning.connect();
  expect(session.log).toEqual(['go to c2 as Ada']);
});

describe('what keeps somebody from joining', () => {
  // Every row starts from a joinable Harbour and changes one condition, so the sentence belongs to
  // that condition alone. The call has no sentence, since the person said no themselves and needs
  // no explanation.
  it.each<[string, () => unknown, string[]]>([
    ['no name', () => store.removeKey('display_name'), ['Choose a profile name before connecting.']],
    ['nothing to join', () => list.next(loaded(yard)), ['Choose a channel first.']],
    [
      'a feature that is off',
      () => store.removeKey('active_server_id'),
      ['The app could not check what your account may do. Check your connection and try again.'],
    ],
    [
      'no right to join channels',
      () => AppPermissions.store(store, { channel_join: false }),
      ['You cannot join a channel. Ask your manager if you need to.'],
    ],
    [
      'a browser without WebRTC',
      () => vi.stubGlobal('RTCPeerConnection', undefined),
      ['Your browser has blocked WebRTC, so no voice gets through. Check its extensions.'],
    ],
    [
      'a microphone that is refused',
      () => {
        microphone = 'denied';
      },
      ['Microphone permission is required to connect.'],
    ],
    [
      'a call that goes on',
      () => {
        agrees = false;
        ActiveCallGuard.instance.connected('7');
      },
      [],
    ],
  ])('%s', async (_what, bringAbout, sentences) => {
    list.next(loaded(harbour));
    // Awaited because some rows change the store asynchronously and others return nothing, which
    // await accepts as well.
    await bringAbout();
    await tuning.connect();
    expect([told(), session.log, tuning.state.value.link]).toEqual([sentences, [], 'notOnAChannel']);
  });

  it.each<[string, typeof microphone]>([
    ['is refused', 'denied'],
    ['nobody has allowed or refused yet', new Promise(() => {})],
  ])('is no microphone that %s, where they call for help', async (_how, status) => {
    list.next(loaded(harbour));
    microphone = status;
    // Not awaited, since with the open prompt the connect may hang. The SOS comes after it has
    // begun, so a connect that is already waiting for the microphone must still go ahead.
    void tuning.connect();
    session.ownSos.next({ kind: 'counting' });
    await settle();
    expect(session.log).toEqual(['go to c2 as Ada']);
  });

  it('reports a blocked microphone', async () => {
    list.next(loaded(harbour));
    microphone = 'permanentlyDenied';
    await tuning.connect();
    expect(AppNotifications.instance.showing.value[0]?.action?.label).toBe('Open Settings');
    expect(remote.reportConnectAction).toHaveBeenCalledWith('voice', 'denied', {
      reasonCode: 'mic_permission',
    });
  });
});

it('hangs up first, when the person wants the channel more than their call', async () => {
  const guard = ActiveCallGuard.instance;
  // The mock frees the guard as a real hang-up would. Without that the call would still count as
  // going on and block the join.
  const hangUp = vi.spyOn(OngoingCall.instance, 'hangUp').mockImplementation(async () => guard.reset());
  guard.connected('7');
  await joinHarbour();
  expect([asked, hangUp.mock.calls.length]).toEqual([['end call Harbour'], 1]);
  expect(shown()).toBe('Harbour, onTheChannel');
});

it('joins the channel though the voice of the call tries once more to start while they are asked about it', async () => {
  const guard = ActiveCallGuard.instance;
  vi.spyOn(OngoingCall.instance, 'hangUp').mockImplementation(async () => guard.reset());
  guard.connected('7');
  const answers = new Subject<boolean>();
  // firstValueFrom subscribes at once, so the later answers.next(true) is not lost even though a
  // Subject does not replay.
  agrees = firstValueFrom(answers);
  const joining = joinHarbour();
  await settle();
  // The call takes the voice while the question is still open. The yes that follows is the newer
  // choice, so it wins and no failure is told.
  await OneVoicePath.instance.takeTheVoiceForACall();
  answers.next(true);
  await joining;
  expect([shown(), told()]).toEqual(['Harbour, onTheChannel', []]);
});

it.each<[string, () => unknown, boolean, string]>([
  ['answers the call', () => OneVoicePath.instance.takeTheVoiceForACall(), true, 'Gate, onTheChannel'],
  ['answers the call', () => OneVoicePath.instance.takeTheVoiceForACall(), false, 'Gate, notOnAChannel'],
  ["leaves the first one by the phone's notice", () => session.leave(), true, 'Gate, onTheChannel'],
])(
  'whoever %s while they are asked about it on the way from one channel to another is where they then choose to be',
  async (_what, happens, joins, where) => {
    await joinHarbour();
    const guard = ActiveCallGuard.instance;
    vi.spyOn(OngoingCall.instance, 'hangUp').mockImplementation(async () => guard.reset());
    guard.ringing('7');
    void tuning.pick('c3');
    const answers = new Subject<boolean>();
    // Exchanged just after pick() has begun: the question about leaving Harbour has read true by
    // then, and the one about the call is the first to wait for answers.
    agrees = firstValueFrom(answers);
    await settle();
    expect(asked.at(-1)).toBe('end call Gate');
    await happens();
    answers.next(joins);
    await settle(900);
    // The guard shows whether the call was given up: a yes hangs up, which resets it and lets a
    // new call start, while a no leaves it ringing.
    expect([shown(), guard.canStartCall]).toEqual([where, joins]);
  },
);

it('leaves the channel for a call, and goes back when that is asked for afterwards', async () => {
  await joinHarbour();
  await OneVoicePath.instance.takeTheVoiceForACall();
  expect([shown(), OneVoicePath.instance.isOnAChannel]).toEqual(['Harbour, notOnAChannel', false]);
  ActiveCallGuard.instance.connected('7');
  // During a call a pick just turns the dial. It asks nothing, as the single entry in asked below
  // shows, and it does not replace Harbour as the channel to go back to.
  await tuning.pick('c3');
  agrees = false;
  await tuning.connect();
  expect(asked).toEqual(['end call Gate']);
  ActiveCallGuard.instance.reset();
  void OneVoicePath.instance.theCallEnded();
  // Runs the button of the latest notice. It leads to Harbour, which the call interrupted,
  // although the dial was turned to Gate meanwhile.
  AppNotifications.instance.showing.value.at(-1)?.action?.run();
  await settle();
  expect(shown()).toBe('Harbour, onTheChannel');
});

it('gives up after twelve seconds', async () => {
  session.answersJoins = false;
  await joinHarbour();
  // One millisecond short of the limit the link is still connecting. The next settle(1) makes
  // 12,000 ms, and the session is told to leave.
  await settle(11_999);
  expect(shown()).toBe('Harbour, connecting');
  await settle(1);
  expect([shown(), session.log]).toEqual(['Harbour, notOnAChannel', ['leave']]);
  expect(told()).toEqual(['You did not join the channel. Please try again.']);
  session.answersJoins = true;
  await joinHarbour();
  // A new attempt that succeeds also takes away the notice about the failed one.
  expect(told()).toEqual([]);
});

it('moves to another channel, if the person wants to leave theirs', async () => {
  await joinHarbour();
  agrees = false;
  expect(await tuning.switchTo(gate)).toBe(false);
  expect([shown(), session.log]).toEqual(['Harbour, onTheChannel', []]);

  agrees = true;
  expect(await tuning.switchTo(gate)).toBe(true);
  expect(shown()).toBe('Gate, connecting');
  // They change their mind on the way: only the last choice counts.
  expect(await tuning.pick('c2')).toBe(true);
  expect(await tuning.pick('c3')).toBe(true);
  await settle(900);
  expect(session.log.at(-1)).toBe('go to c3 as Ada');
  expect([shown(), asked]).toEqual(['Gate, onTheChannel', ['leave Harbour', 'leave Harbour']]);
});

it('leads onto the very channel that was chosen, where two have one name', async () => {
  const otherGate = channel(4, 'Gate');
  list.next(loaded(harbour, gate, otherGate));
  await tuning.switchTo(otherGate);
  await tuning.connect();
  await tuning.switchTo(gate);
  await settle(900);
  // The ids tell the two apart where the questions cannot, since both read 'Gate'. Looking a
  // channel up by name would give c3 twice.
  expect(session.log).toEqual(['go to c4 as Ada', 'go to c3 as Ada']);
  expect(asked).toEqual(['switch to Gate', 'leave Gate']);
});

it('joins the other channel also when theirs has gone while they were asked', async () => {
  await joinHarbour();
  const picking = tuning.pick('c3');
  // Comes while the answer is still on its way. With no channel left to leave, the move becomes a
  // first join, which is why settle() without 900 ms is enough.
  session.leave();
  await picking;
  await settle();
  expect([asked, shown()]).toEqual([['leave Harbour'], 'Gate, onTheChannel']);
});

it('ends on no channel when, between two channels, the person leaves by the phone’s notice', async () => {
  await joinHarbour();
  await tuning.pick('c3');
  await settle();
  session.leave();
  await settle(900);
  expect(shown()).toBe('Gate, notOnAChannel');
});

it('tunes nothing by a question that has outlived its account', async () => {
  list.next(loaded(harbour, gate));
  const switching = tuning.switchTo(gate);
  tuning.close();
  // The id c2 was stored when the list put the dial on Harbour. The yes arrives after close(), so
  // it must neither turn the dial nor write c3 over it.
  expect([await switching, store.getStringValue('active_channel_id')]).toEqual([false, 'c2']);
});

it('counts a channel that the phone has kept as one that can be left, before it is back', () => {
  list.next(loaded(harbour));
  session.tell({ kind: 'SocketJoinedRoom', joined: false });
  expect(shown()).toBe('Harbour, reconnecting');
  session.tell({ kind: 'SocketJoinedRoom', joined: true });
  expect(shown()).toBe('Harbour, onTheChannel');
});

it('only turns the dial while on no channel', async () => {
  list.next(loaded(yard, harbour, gate));
  // The channel already on the dial counts as reached without a question, and a closed one is
  // declined without a question. Just the real change to Gate below asks, and even that leaves the
  // session untouched.
  expect([await tuning.switchTo(harbour), await tuning.switchTo(yard), asked]).toEqual([true, false, []]);
  expect(await tuning.switchTo(gate)).toBe(true);
  expect([shown(), asked, session.log]).toEqual(['Gate, notOnAChannel', ['switch to Gate'], []]);
});

describe('when the list of channels changes', () => {
  it('stands where it stood as long as the list is not known', async () => {
    await store.setStringValue('active_channel_name', 'Gate');
    await store.setStringValue('active_channel_id', 'c3');
    const later = newTuning();
    later.open();
    // Empty because reading failed, which must not be taken for an empty list: the dial keeps the
    // stored Gate and the message is shown trimmed.
    list.next({
      channels: [],
      isLoading: false,
      failure: { kind: 'ServerFailure', message: ' No answer. ' },
    });
    expect(later.state.value).toMatchObject({ selected: 'Gate', failure: 'No answer.' });
    list.next(loaded(harbour, gate));
    expect(later.state.value.selected).toBe('Gate');
    later.close();
  });

  it('stays on a channel that was given another name', async () => {
    await joinHarbour();
    // Gate is now first and c2 has a new name, so neither position nor name can find the channel
    // again. The id does, and the empty log shows that nobody was made to rejoin.
    list.next(loaded(gate, channel(2, 'Port')));
    expect([shown(), store.getStringValue('active_channel_name'), session.log]).toEqual([
      'Port, onTheChannel',
      'Port',
      [],
    ]);
  });

  it('moves off a channel that was taken away', async () => {
    await joinHarbour();
    // Harbour is missing here, but the list is still loading, so nothing may happen yet. The same
    // list without isLoading then causes the move.
    list.next({ ...loaded(gate), isLoading: true });
    expect(shown()).toBe('Harbour, onTheChannel');
    list.next(loaded(gate));
    await settle(900);
    expect([shown(), session.log]).toEqual(['Gate, onTheChannel', ['go to c3 as Ada']]);
    expect(VoiceTrace.recent().at(-1)).toMatchObject({
      what: 'channel.moved_off_taken_channel',
      from: 'c2',
      to: 'c3',
    });
  });

  it.each([
    ['is their last', []],
    ['leaves them closed ones only', [yard]],
  ])('leaves a channel that was taken away and %s', async (_what, left) => {
    await joinHarbour();
    list.next(loaded(...left));
    expect([shown(), session.log]).toEqual([', notOnAChannel', ['leave']]);
    expect(told()).toEqual(['Your manager has taken you off the channel.']);
  });
});

it('brings nobody onto a channel that is taken away on the way there, while the dial shows another', async () => {
  list.next(loaded(harbour, gate));
  session.answersJoins = false;
  void tuning.connect();
  await settle();
  list.next(loaded(gate));
  await settle(1000);
  // The first entry is the join of Harbour that was under way. Cutting it off leaves what the
  // change of the list set off.
  expect(session.log.slice(1)).toEqual(['go to c3 as Ada']);
  expect(shown()).toBe('Gate, connecting');
  list.next(loaded());
  expect([shown(), session.log.at(-1)]).toEqual([', notOnAChannel', 'leave']);
  expect(told()).toContain('That channel is not on your list.');
});

it('takes up an invitation once the channels are known', async () => {
  // Comes before the list is known, so it has to wait. Once taken up it is reset to null, or a
  // later list would set it off again.
  pendingChannelJoin.next({ id: 'c3' });
  list.next(loaded(harbour, gate));
  await settle();
  expect([shown(), pendingChannelJoin.value]).toEqual(['Gate, onTheChannel', null]);
  pendingChannelJoin.next({ id: 'c3' });
  pendingChannelJoin.next({ id: 'c9' });
  expect(told()).toEqual(['You are already on Gate.', 'That channel is not on your list.']);
  // The right may go between their yes and the way there.
  await AppPermissions.store(store, { channel_join: false });
  pendingChannelJoin.next({ id: 'c2' });
  await settle();
  expect(shown()).toBe('Gate, onTheChannel');
  expect(told()).toContain('You cannot join a channel. Ask your manager if you need to.');
});

it('ends a call for an invitation once its channel is found, and asks no second time', async () => {
  const guard = ActiveCallGuard.instance;
  guard.connected('7');
  const endTheCall = vi.fn(() => guard.reset());
  list.next(loaded(harbour, gate));
  pendingChannelJoin.next({ id: 'c9', endTheCall });
  // An invitation to an unknown channel must not cost anybody their call, so endTheCall has no
  // calls yet. For c3 it is run without 'end call' being asked, as accepting the invitation has
  // settled that.
  expect([told(), endTheCall.mock.calls]).toEqual([['That channel is not on your list.'], []]);
  pendingChannelJoin.next({ id: 'c3', endTheCall });
  await settle();
  expect([shown(), asked]).toEqual(['Gate, onTheChannel', []]);
});

it('says that there are no channels only once it knows, not to somebody whose session has just ended', () => {
  list.next(loaded());
  expect(tuning.state.value.isLoading).toBe(false);
  list.next(notReadYet);
  expect(tuning.state.value.isLoading).toBe(true);
});

describe('whoever has lost their channel', () => {
  const spoken: string[] = [];
  beforeEach(() => {
    spoken.length = 0;
    speakCuesWith(async (words) => spoken.push(words));
  });
  // May be listened to but not spoken on. It stands first in the lists, so a move to Gate shows
  // that a channel one can speak on is preferred. Where it is the one left, it is taken all the
  // same.
  const weather = channel(1, 'Weather', 1, 0);
  const movedOn = 'Harbour is closed to you now. You join Gate instead.';
  // refuse() throws, so the refusal is caught and handed on in the form the app itself produces.
  const isRefused = (code = 'customer_channel_denied') => {
    try {
      refuse(code);
    } catch (refusal) {
      tuning.isRefused(refusal as never);
    }
  };

  it('hears on which they are now, and is brought back, once a minute at most and not out of a talk', async () => {
    list.next(loaded(weather, harbour, gate));
    await tuning.connect('c2');
    appLifecycle.next('paused');
    list.next(loaded(weather, gate));
    await settle(900);
    // Spoken because the app is paused. After the resume further down the same sentence appears as
    // a notice, and the count of spoken words stays at two.
    expect([shown(), spoken]).toEqual(['Gate, onTheChannel', [movedOn]]);

    // While the turn is 'later' a reopened Harbour brings nobody back. The way back starts when
    // the turn changes, with no new list needed.
    turn.next('later');
    list.next(loaded(weather, harbour, gate));
    await settle(5_000);
    expect(shown()).toBe('Gate, onTheChannel');
    turn.next('now');
    await settle(900);
    expect([shown(), spoken.at(-1)]).toEqual(['Harbour, onTheChannel', 'You go back to Harbour.']);

    appLifecycle.next('resumed');
    list.next(loaded(weather, gate));
    await settle(900);
    expect([shown(), told(), spoken.length]).toEqual(['Gate, onTheChannel', [movedOn], 2]);
    list.next(loaded(weather, harbour, gate));
    // Counted from the start of the last way back, this ends at 900 + 900 + 50,000 = 51,800 ms,
    // still inside the minute. The further 10,000 ms reach 61,800, which covers the minute and the
    // 900 ms of the move.
    await settle(50_000);
    expect(shown()).toBe('Gate, onTheChannel');
    await settle(10_000);
    expect(shown()).toBe('Harbour, onTheChannel');
  });

  it('no longer reads or hears that they go back when they have left for a call since', async () => {
    const over = vi.fn();
    const leave = () => OneVoicePath.instance.hooks?.leaveTheChannel({ forACall: true });
    // until emits once the words no longer hold, and over counts that. Without an until the empty
    // array completes without a value, so it would count nothing.
    speakCuesWith(async (_words, { until }) => void from(until ?? []).subscribe(over));
    await joinHarbour();
    appLifecycle.next('paused');
    leave();
    await OneVoicePath.instance.hooks?.comeBackTo({ id: 'c2', name: 'Harbour' });
    appLifecycle.next('resumed');
    await settle();
    expect([told(), over.mock.calls.length]).toEqual([['You go back to Harbour.'], 0]);
    // Leaving for another call takes back both forms of the message: the notice disappears and the
    // cue is told to stop.
    leave();
    expect([told(), over.mock.calls.length]).toEqual([[], 1]);
  });

  it('is kept awake with the phone put away for the channel that they have asked for during a call', async () => {
    await joinHarbour();
    OneVoicePath.instance.hooks?.leaveTheChannel({ forACall: true });
    ActiveCallGuard.instance.connected('7');
    const answers = new Subject<boolean>();
    agrees = firstValueFrom(answers);
    const joining = tuning.connect();
    await settle();
    appLifecycle.next('paused');
    ActiveCallGuard.instance.ended('7');
    const keepsAwake = vi.spyOn(session, 'keepTheAppAwake');
    // The call ends by itself while 'end call Harbour' is still open. Coming back to the same
    // channel joins that attempt: it reports true, asks nothing more and still keeps the app
    // awake.
    expect(await OneVoicePath.instance.hooks?.comeBackTo({ id: 'c2', name: 'Harbour' })).toBe(true);
    expect([asked, keepsAwake.mock.calls.length]).toEqual([['end call Harbour'], 1]);
    answers.next(true);
    await joining;
    expect(shown()).toBe('Harbour, onTheChannel');
  });

  it.each<[string, () => unknown, string]>([
    ['chosen another', () => tuning.pick('c3'), 'Gate, onTheChannel'],
    ['disconnected', () => tuning.disconnect(), 'Weather, notOnAChannel'],
    ["left by the phone's notice", () => session.leave(), 'Weather, notOnAChannel'],
  ])('stays where they are when they have %s since', async (_what, choose, expected) => {
    await joinHarbour();
    // Losing Harbour moves them to Weather, which would normally be undone once Harbour reopens.
    // Each row then makes a choice of its own, which has to cancel that return.
    list.next(loaded(weather));
    await settle(900);
    list.next(loaded(weather, gate));
    await choose();
    await settle(900);
    list.next(loaded(weather, harbour, gate));
    await settle(900);
    expect(shown()).toBe(expected);
  });

  it('comes back from nowhere too, and where the service refused it before the list knew', async () => {
    await joinHarbour();
    list.next(loaded());
    expect(shown()).toBe(', notOnAChannel');
    list.next(loaded(harbour));
    await settle();
    expect(shown()).toBe('Harbour, onTheChannel');

    // Harbour stays on the list, so its mere presence is no sign that the refusal is over, even
    // after a minute. It has to vanish from one list and reappear in a later one before they are
    // brought back.
    isRefused();
    list.next(loaded(harbour, gate));
    await settle(60_000);
    expect(shown()).toBe('Harbour, notOnAChannel');
    list.next(loaded(gate));
    await settle();
    expect(shown()).toBe('Gate, onTheChannel');
    list.next(loaded(harbour, gate));
    await settle(900);
    expect(shown()).toBe('Harbour, onTheChannel');

    // Their only channel closes for a moment. Off any channel, they are brought back without a wait.
    isRefused();
    list.next(loaded());
    list.next(loaded(harbour));
    await settle();
    expect(shown()).toBe('Harbour, onTheChannel');
  });

  it.each([
    ['their call for help is over', 'stopped', 1_900],
    ['nobody has heard that for a while', 'unconfirmed', 5_900],
  ] as const)('keeps it until %s, and then gets one that takes an SOS', async (_until, then, takes) => {
    await joinHarbour();
    // With a call for help out, the closed channel is kept, and the empty log below shows that the
    // session is not even told to move.
    session.ownSos.next({ kind: 'counting' });
    const takesSos = { ...channel(4, 'Summit'), canSendSos: true };
    list.next(loaded(weather, gate, takesSos));
    for (const kind of ['sending', 'live', 'unconfirmed'] as const) session.ownSos.next({ kind });
    await settle(5_000);
    expect([shown(), session.log]).toEqual(['Harbour, onTheChannel', []]);
    // For 'unconfirmed' the 5,000 ms already passed count too: with 5,900 more that is 10,900 ms,
    // the last 900 of them the move. For 'stopped' it is 1,000 ms and the move.
    session.ownSos.next({ kind: then });
    await settle(takes);
    expect([shown(), session.ownSos.value.kind]).toEqual(['Summit, onTheChannel', then]);
  });

  it('goes on calling for help in another channel where the service refuses theirs, though the list has it', async () => {
    const summit = { ...channel(4, 'Summit'), canSendSos: true };
    await joinHarbour();
    list.next(loaded(harbour, gate, summit));
    session.ownSos.next({ kind: 'live' });
    isRefused();
    await settle(900);
    // Still 'live', so the move was not passed on as the person's wish, which would have stopped
    // the SOS in goTo(). Summit is taken over Gate because it takes an SOS.
    expect([shown(), session.ownSos.value.kind]).toEqual(['Summit, onTheChannel', 'live']);
    session.ownSos.next(OwnSos.none);
    // The order matters: the first list still has Harbour and must bring nobody back, the second
    // lacks it. That gap makes the list after the loop count as a reopening.
    for (const channels of [loaded(harbour, gate, summit), loaded(gate, summit)]) {
      list.next(channels);
      await settle(5_000);
      expect(shown()).toBe('Summit, onTheChannel');
    }
    list.next(loaded(harbour, gate, summit));
    await settle(900);
    expect(shown()).toBe('Harbour, onTheChannel');

    // Refused while they needed no help: now they call, and another channel takes them.
    isRefused();
    session.ownSos.next({ kind: 'sending' });
    await tuning.connect();
    await settle();
    expect(shown()).toBe('Summit, onTheChannel');
    // Only the channel that refuses them is left, so it is asked again.
    list.next(loaded(summit));
    session.log.splice(0);
    isRefused();
    await settle(10_000);
    expect(session.log).toEqual(['look for c4']);
  });

  it('is brought to each other channel once while they call for help, and back to the first where none takes them', async () => {
    const takingSos = [harbour, channel(4, 'Summit'), channel(5, 'Lake')].map((one) => ({
      ...one,
      canSendSos: true,
    }));
    // Gives the channel on the dial if the session was told anything within the 900 ms, and
    // 'stays' if its log did not grow.
    const afterARefusal = async (isForNow: boolean) => {
      const before = session.log.length;
      if (isForNow) tuning.isKeptOut();
      else isRefused();
      await settle(900);
      return session.log.length > before ? tuning.state.value.selected : 'stays';
    };
    const afterFour = async (isForNow: boolean) => {
      const then = [];
      for (let times = 0; times < 4; times++) then.push(await afterARefusal(isForNow));
      return then;
    };
    await joinHarbour();
    list.next(loaded(weather, gate, ...takingSos));
    session.ownSos.next({ kind: 'unconfirmed' });
    // It may take them again in a moment.
    expect(await afterARefusal(true)).toBe('stays');
    await settle(10_000);
    // One round visits each other SOS channel and ends at Harbour, where it began. The fourth time
    // nothing is left to try, so it stays.
    expect(await afterFour(true)).toEqual(['Summit', 'Lake', 'Harbour', 'stays']);
    // Ending the SOS closes the round. The new one starts with a fresh set of channels, so Summit
    // can be tried again, and at once.
    session.ownSos.next(OwnSos.none);
    await settle(1_000);
    session.ownSos.next({ kind: 'sending' });
    expect(await afterARefusal(true)).toBe('Summit');
    // One that may yet take them is better than one that ends their call, where they could only talk, or not even that.
    expect(await afterFour(false)).toEqual(['Lake', 'Harbour', 'Gate', 'stays']);
  });

  it.each<[string, () => unknown, string, number]>([
    ['goes back by itself from the pocket', () => {}, 'Harbour, onTheChannel', 0],
    ['offers it to somebody who looks', () => appLifecycle.next('resumed'), 'Harbour, notOnAChannel', 1],
    [
      'offers it where the phone does not stay awake',
      () => Object.assign(session, { staysAwake: false }),
      'Harbour, notOnAChannel',
      1,
    ],
    ['offers it where another call rings', () => turn.next('later'), 'Harbour, notOnAChannel', 1],
  ])('to a call, %s', async (_what, before, expected, offers) => {
    await joinHarbour();
    appLifecycle.next('paused');
    await OneVoicePath.instance.takeTheVoiceForACall();
    // Harbour arrives in a new list during the call. For somebody who left for a call that is no
    // reopening, so a minute later they are still off.
    list.next(loaded(yard, harbour, gate));
    await settle(60_000);
    expect(shown()).toBe('Harbour, notOnAChannel');
    // Changes the circumstances at the last moment before the call ends, because they decide
    // between going back and offering it.
    before();
    await OneVoicePath.instance.theCallEnded();
    await settle();
    appLifecycle.next('resumed');
    expect(shown()).toBe(expected);
    expect(told().filter((words) => words === 'Go back to Harbour?')).toHaveLength(offers);
  });

  it('to a call, goes back at a desk once nobody has answered, says so aloud, and waits for another call first', async () => {
    await joinHarbour();
    const call = OneVoicePath.instance;
    await call.takeTheVoiceForACall();
    ActiveCallGuard.instance.connected('7');
    await tuning.pick('c3');
    ActiveCallGuard.instance.ended('7');
    await call.theCallEnded();
    turn.next('later');
    const offer = AppNotifications.instance.showing.value.at(-1);
    // Taking the notice away by its id counts as no answer, so the return goes ahead.
    // putCardAway() in the tests below counts as a no.
    AppNotifications.instance.remove(offer?.id ?? -1);
    await settle(60_000);
    expect([offer?.message, shown()]).toEqual(['Go back to Harbour?', 'Gate, notOnAChannel']);
    turn.next('now');
    await settle();
    // Back on Harbour, although the dial had been turned to Gate during the call: that pick came
    // before the offer and does not decline it.
    expect([shown(), spoken]).toEqual(['Harbour, onTheChannel', ['You go back to Harbour.']]);
    // Of a channel that closes, whoever looks only reads.
    list.next(loaded(gate));
    await settle(900);
    expect([shown(), spoken.length]).toEqual(['Gate, onTheChannel', 1]);
  });

  const putTheOfferAway = () => {
    const offer = AppNotifications.instance.showing.value.find(({ news }) => news);
    // Fails the test where no offer is showing, instead of letting it pass without having put
    // anything away.
    putCardAway(offer ?? expect.fail());
  };
  // Putting the phone away starts the way back by itself, and answersJoins keeps it from arriving,
  // so they look again while still connecting.
  const areLedBack = async () => {
    appLifecycle.next('paused');
    session.answersJoins = false;
    await settle();
    appLifecycle.next('resumed');
    expect(shown()).toBe('Harbour, connecting');
  };
  it.each<[string, () => unknown]>([
    ['put the offer away', putTheOfferAway],
    ['put it away while the app was leading them back', () => areLedBack().then(putTheOfferAway)],
    ['turned the dial to another one', () => tuning.pick('c3')],
  ])('to a call, stays off for whoever has %s, also after a restart', async (_what, answer) => {
    await joinHarbour();
    await OneVoicePath.instance.takeTheVoiceForACall();
    await OneVoicePath.instance.theCallEnded();
    await answer();
    // Hiding the app and looking again, a minute each, must not revive a return that was declined,
    // nor show the offer once more.
    for (const state of ['hidden', 'resumed'] as const) {
      appLifecycle.next(state);
      await settle(60_000);
    }
    expect([tuning.state.value.link, told()]).toEqual(['notOnAChannel', []]);
    tuning.close();
    tuning = newTuning();
    await settle(60_000);
    expect(tuning.state.value.link).toBe('notOnAChannel');
  });

  it('to a call, goes on being led back who calls for help by the time that they put the offer away', async () => {
    await joinHarbour();
    await OneVoicePath.instance.takeTheVoiceForACall();
    await OneVoicePath.instance.theCallEnded();
    await areLedBack();
    session.ownSos.next({ kind: 'counting' });
    // The same steps without an SOS lead off the channel in the test above. While they call for
    // help, putting the offer away must not break off the way there.
    putTheOfferAway();
    expect(shown()).toBe('Harbour, connecting');
  });

  it('to a call, goes back when the phone is put away later on, and stays off whoever leaves on the way', async () => {
    await joinHarbour();
    await OneVoicePath.instance.takeTheVoiceForACall();
    await OneVoicePath.instance.theCallEnded();
    // Somebody who looks at the offer is not led back in this time. Putting the phone away is what
    // sets the return going.
    await settle(20_000);
    expect(shown()).toBe('Harbour, notOnAChannel');
    session.answersJoins = false;
    appLifecycle.next('paused');
    await settle();
    expect(shown()).toBe('Harbour, connecting');
    // By the phone's notice.
    session.leave();
    appLifecycle.next('resumed');
    appLifecycle.next('paused');
    await settle();
    expect([shown(), told()]).toEqual(['Harbour, notOnAChannel', []]);
  });
});

it.each<[string, () => Promise<unknown>]>([
  [
    'was on a channel',
    async () => {
      await joinHarbour();
      session.answersJoins = false;
      await tuning.pick('c3');
      await settle(900);
    },
  ],
  [
    'calls for help',
    async () => {
      session.answersJoins = false;
      list.next(loaded(gate));
      await tuning.connect();
      session.ownSos.next({ kind: 'sending' });
    },
  ],
  [
    'hears from a server that is only slow to let them in',
    async () => {
      // Replaces the join with one that stays at connecting and logs nothing, so 'look for c3' is
      // the first entry in the log.
      session.goTo = () => session.tell({ kind: 'SocketConnecting', isTheirWish: true });
      list.next(loaded(gate));
      await tuning.connect();
      // An answer from the server at 9,000 ms, before the limit of 12,000, shows that it is
      // reachable. That turns giving up into looking on.
      setTimeout(() => Object.assign(LastAnswers.of(null), { cameAt: Date.now() }), 9_000);
    },
  ],
])('is brought to the channel as after a break, who %s', async (_who, setOut) => {
  await setOut();
  await settle(12_000);
  // The same twelve seconds that end an ordinary first join lead to reconnecting here, without a
  // notice, and the person can still disconnect from it.
  expect([shown(), session.log.at(-1), told()]).toEqual(['Gate, reconnecting', 'look for c3', []]);
  tuning.disconnect();
  expect(shown()).toBe('Gate, notOnAChannel');
});
