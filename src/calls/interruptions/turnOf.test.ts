/*
 * Brings about each `Doing` through the state the app itself uses, and checks what `turnOf` then
 * says to every newcomer. A table gives each doing a way to begin and one to end, and one test
 * runs through it against `rules`. Two more tests take cases where several things are under way at
 * once, or where something looks like a doing and must not count. Much of that state outlives a
 * test, so whatever a test begins it also ends.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import type { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';
import type { OwnSos } from '../../channel/sos/OwnSos.ts';
import { voicesUnderWay } from '../../chat/voicesUnderWay.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { isWriting } from '../../ui/isWriting.ts';
import { dismissAllModals, showDialog } from '../../ui/layout/modals.ts';
import { type OpenPage, openPages } from '../../ui/pages/openPages.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';
import type { Doing } from './Doing.ts';
import { type Newcomer, rules, turnOf, turnsOf } from './turnOf.ts';

/**
 * The guard and the air are the same two objects for all tests here, so a call left connected or a
 * microphone left held would change the turns in the next test.
 */
const guard = ActiveCallGuard.instance;
const air = OnTheAir.instance;
let channel: SocketBloc;

beforeEach(async () => {
  const store = await memoryPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  channel = aQuietChannel(store);
});
afterEach(() => getIt.clear());

/**
 * Puts these pages in the place of all that were open; without a path it closes them all.
 */
const open = (...paths: string[]) =>
  openPages.next(
    paths.map((path) => ({
      kind: 'addressed',
      key: path,
      path,
      slides: false,
      opensByItself: true,
    })),
  );

const inDistress: SosModel = { room: '', name: 'Ada', socketId: 'ada', latitude: null, longitude: null };
const counting: OwnSos = { kind: 'counting' };

/** How each begins and ends. */
const ways: [Doing, () => unknown, () => unknown][] = [
  ['sos', () => channel.ownSos.next(counting), () => channel.ownSos.next({ kind: 'none' })],
  ['sos', () => channel.ownSos.next({ kind: 'live' }), () => channel.ownSos.next({ kind: 'none' })],
  [
    'failedSos',
    () => {
      // A stopped SOS counts as failed while its page is open. The end just closes that page and
      // leaves the SOS `stopped`, which must then hold nobody up.
      channel.ownSos.next({ kind: 'stopped' });
      open('/sos_speak');
    },
    () => open(),
  ],
  ['voiceForHelp', () => voicesUnderWay.next([7]), () => voicesUnderWay.next([])],
  ['anybodysSos', () => channel.sosCalls.next([inDistress]), () => channel.sosCalls.next([])],
  ['speaking', () => air.hold('a', 'microphoneOpen'), () => air.hold('a', null)],
  ['ringing', () => guard.ringing('7'), () => guard.reset()],
  [
    'inCall',
    () => {
      // A call opens the microphone too, which must not count as speaking besides: an invitation
      // would then get `later` instead of `now`.
      guard.connected('7');
      air.hold('call', 'microphoneOpen');
    },
    () => {
      air.hold('call', null);
      guard.reset();
    },
  ],
  ['inASheet', () => void showDialog(() => null), dismissAllModals],
  ['writing', () => isWriting.next(true), () => isWriting.next(false)],
];

it.each(ways)(
  'keeps the rules of %s for every newcomer, and tells those who wait of its end',
  (doing, begin, end) => {
    const told: string[] = [];
    // The first entry comes on subscribing. After that a turn is told when it differs from the
    // last, so the two steps that begin a call add one `later`, not two.
    const following = turnsOf('dueNotice').subscribe((turn) => told.push(turn));
    begin();
    for (const newcomer of Object.keys(rules) as Newcomer[]) {
      expect(turnOf(newcomer), newcomer).toBe(rules[newcomer][doing]);
    }
    end();
    following.unsubscribe();
    expect(told).toEqual(['now', rules.dueNotice[doing], 'now']);
  },
);

it('lets the phone ring for whoever says in a call for help what is wrong, and takes them nowhere', () => {
  voicesUnderWay.next([7]);
  air.hold('recording', 'microphoneOpen');
  openPages.next([{ kind: 'pushed', name: 'whileTheyAreHeard' } as OpenPage]);
  // The recording holds the microphone, yet on this page it does not count as speaking. If it did,
  // the call would get `beside`, which outweighs the `now` of a voice for help.
  expect((['call', 'invitation', 'wayBack'] as const).map(turnOf)).toEqual(['now', 'later', 'later']);
  // Beside it, they talk on their channel.
  vi.spyOn(channel, 'talk', 'get').mockReturnValue({ ...channel.talk, isOn: true });
  expect(turnOf('call')).toBe('beside');
  vi.restoreAllMocks();
  // What they said is still on its way, and they speak to somebody else.
  open();
  expect(turnOf('call')).toBe('beside');
  air.hold('recording', null);
  voicesUnderWay.next([]);
});

it('has a newcomer wait for the weightiest of what is under way, and for a countdown without a page', () => {
  // A dialog that opened by itself is no sheet of theirs: `inASheet` would give a due notice
  // `later`.
  void showDialog(() => null, { opensByItself: true });
  expect(turnOf('dueNotice')).toBe('now');
  dismissAllModals();
  guard.connected('7');
  expect([turnOf('pressedNotice'), turnOf('invitation')]).toEqual(['beside', 'now']);
  // For the invitation the call says `now` and the countdown `later`, and the more patient one
  // wins. The pressed notice gets `beside` from both.
  channel.ownSos.next(counting);
  expect([turnOf('pressedNotice'), turnOf('invitation')]).toEqual(['beside', 'later']);
  guard.reset();
  channel.ownSos.next({ kind: 'none' });
});
