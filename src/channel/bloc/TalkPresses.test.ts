/*
 * Drives presses of every kind through TalkPresses and compares what reaches the session, what is
 * said aloud and which sounds are played; the last two tests check the line floorNotificationLine
 * gives for the phone's notice. Most tests build a fresh store, session and TalkPresses through
 * onTheChannel, then mix calls such as start, stop and toggle with floors handed to floorChanged.
 * Pushes and releases land in `did` and spoken words in `spoken`, both in the order they happen.
 * The cue speaker, the audio route, the app's lifecycle, the SOS hold and the session hooks are
 * shared by the whole process, so whatever a test changes there has to be put back when it ends.
 */
import { BehaviorSubject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { memoryPrefs, type StoredInTest, storeAll } from '../../storage/memoryBackends.fixture.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { noSocketRepository } from '../noSocketRepository.fixture.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { WhisperModel } from '../records/WhisperModel.ts';
import { speakCuesWith } from '../sayOutLoud.ts';
import { noSessionHooks } from '../session/noSessionHooks.fixture.ts';
import { sessionHooks } from '../session/SessionHooks.ts';
import type { VoiceWay } from '../sound/VoiceWay.ts';
import { floorNotificationLine } from './floorNotificationLine.ts';
import { TalkPresses } from './TalkPresses.ts';

// `void` matters here: Vitest takes a function returned from beforeEach for a cleanup and would
// call it, and a spy is a function.
beforeEach(() => void vi.spyOn(console, 'debug').mockReturnValue());
afterEach(() => {
  // The speaker is set for the whole module, so the one from the last onTheChannel is taken away
  // before another test could hear a late cue through it.
  speakCuesWith(null);
  vi.restoreAllMocks();
});

/**
 * Fields that are not named keep their idle values, so a row in a table spells out only what
 * matters to it.
 */
const floor = (news: Partial<PttFloorControlState>) => ({ ...PttFloorControlState.idle, ...news });
/**
 * `local` is what makes floorChanged take "requesting" and "granted" for this person's own. The
 * same status without it tells of somebody else's floor. `more` is spread last and may override
 * both.
 */
const mine = (status: PttFloorControlState['status'], more: Partial<PttFloorControlState> = {}) =>
  floor({ status, local: true, ...more });
const whisperToMe = { room: 'harbour', name: 'Ada', socketId: 'ada', target: 'me', producerId: 'p' };
/**
 * Lets the promises that are already under way run on, such as the wait for the headset before a
 * sound. It needs the real clock: under fake timers setImmediate would not fire by itself, so
 * those tests advance the clock instead.
 */
const soon = () => new Promise(setImmediate);

/** Somebody on the channel "harbour", and what their presses come to: asking for the floor, and giving it back. */
async function onTheChannel(stored: StoredInTest = {}) {
  // TalkPresses reads the room and the name from this store at each press, not once at the start.
  // `stored` is spread last below, so a test can blank either of them.
  const store = await memoryPrefs();
  await storeAll(store, {
    active_server_id: 'local_mock',
    room_name: 'harbour',
    display_name: 'Kim',
    ...stored,
  });
  const did: string[] = [];
  const session = {
    ...noSocketRepository,
    isWhispering: false,
    whisperToMe: new BehaviorSubject<WhisperModel | null>(null),
    // An async function runs at once up to its first await, so the entry is there before `start`
    // returns, and tests may compare `did` without waiting. `void` drops the length that `push`
    // gives back.
    push: async (room: string, name: string) => void did.push(`push ${room} ${name}`),
    release: async () => void did.push('release'),
  };
  // The session is held by reference: a test that changes `isWhispering` or `whisperToMe`
  // afterwards changes what the next press finds.
  const presses = new TalkPresses(session, store);
  const spoken: string[] = [];
  // `push` gives the new length, so this resolves to true: the words count as heard. That answer
  // starts the time within which a tap is still taken for the end of the last talk.
  speakCuesWith(async (text) => spoken.push(text) > 0);
  return { store, session, presses, did, spoken };
}

const asked = 'push harbour Kim';
const givenBack = 'release';

describe('a press', () => {
  // A larger number is the higher rank. Against 305, a press with 410 gets through and one with
  // 305 does not, as a tie is no reason to cut in. With no `myPriority` given, the press is
  // refused as well.
  const held = { holderPriority: 305, name: 'Ada' };

  it.each([
    ['the channel is free', floor({}), true],
    ['somebody has just stopped', floor({ status: 'released' }), true],
    ['somebody of a lower rank speaks', floor({ status: 'granted', ...held, myPriority: 410 }), true],
    ['somebody of the same rank speaks', floor({ status: 'busy', ...held, myPriority: 305 }), false],
    ['somebody calls for help', floor({ status: 'busy', reasonCode: 'sos_priority_active' }), true],
    ['nobody knows whose rank is higher', floor({ status: 'busy', ...held }), false],
    ['the last press was refused', mine('denied'), true],
    ['the last press was refused in the name of somebody else', floor({ status: 'denied' }), true],
    ['the connection is gone', floor({ status: 'reconnecting' }), false],
  ])('when %s', async (_when, before, isLetThrough) => {
    const { presses, did } = await onTheChannel();
    const traced = vi.spyOn(VoiceTrace, 'event');
    // No press is on yet, so this only stores the floor that `start` will judge by.
    presses.floorChanged(before);
    presses.start('ui');
    expect(did).toEqual(isLetThrough ? [asked] : []);
    expect(traced.mock.calls.some(([what]) => what === 'floor.press_refused')).toBe(!isLetThrough);
    // A refused press was not kept, so its stop returns before it reaches the session. Releasing
    // here would give back a floor that nobody had asked for.
    presses.stop('ui');
    expect(did).toEqual(isLetThrough ? [asked, givenBack] : []);
  });

  // `start` trims the name itself but tests the room only for being empty. Either one missing is
  // enough to refuse, before anything is pushed.
  it.each([{ room_name: ' ' }, { display_name: '' }])('comes to nothing with %o', async (stored) => {
    const { presses, did } = await onTheChannel(stored);
    presses.start('hardware');
    expect(did).toEqual([]);
  });

  it('counts once, however many buttons are down', async () => {
    const { presses, did, spoken } = await onTheChannel();
    presses.start('ui');
    // The second `start` finds a talk that is on and returns without a word, since this is no
    // refusal. The key that comes up next may not end it, because the press is held on the screen;
    // only the finger's stop releases.
    presses.start('hardware');
    presses.stop('hardware');
    presses.stop('ui');
    expect(did).toEqual([asked, givenBack]);
    expect(spoken).toEqual([]);
  });
});

// A finger gets no words, because `refuse` only signals `over` for the screen. The other three are
// spoken to at once, without the wait for the headset that the end of a talk has, so the test
// needs no pause before it compares.
it.each<[string, (presses: TalkPresses) => void, string[]]>([
  ['a finger on the screen', (presses) => presses.start('ui'), []],
  ['a key', (presses) => presses.start('hardware'), ['You do not have permission to talk right now.']],
  [
    'a key while the app is away',
    (presses) => presses.start('service'),
    ['You do not have permission to talk right now.'],
  ],
  [
    "a tap on a headset's button",
    (presses) => presses.toggle('service'),
    ['You do not have permission to talk right now.'],
  ],
])('nobody says to the whole channel what belongs into a whisper by %s', async (_what, begin, said) => {
  const { session, presses, did, spoken } = await onTheChannel();
  session.whisperToMe.next(whisperToMe);
  begin(presses);
  expect([did, spoken]).toEqual([[], said]);
  session.whisperToMe.next(null);
  session.isWhispering = true;
  begin(presses);
  expect([did, spoken]).toEqual([[], [...said, ...said]]);
  session.isWhispering = false;
  begin(presses);
  // A whisper that arrives during a talk must not keep it from ending: `toggle` sees a talk that
  // is on and stops it, without asking whether a new one could begin.
  session.whisperToMe.next(whisperToMe);
  presses.toggle('service');
  expect(did).toEqual([asked, givenBack]);
});

// Each row ends the talk while the finger is still down. floorChanged then marks the press as over
// but keeps it, and the release waits for the finger. It must still come, as a grant on its way
// would open the microphone.
it.each([
  ['its answer was lost', [mine('requesting'), mine('timeout')]],
  ['it was refused', [mine('requesting'), floor({ status: 'busy' })]],
  ['somebody else was named while it waited to cut in', [mine('requesting'), floor({ status: 'busy' })]],
  ['the right to talk was withdrawn', [mine('granted'), mine('denied', { reasonCode: 'ptt_not_allowed' })]],
  ['the connection broke', [mine('granted'), floor({ status: 'reconnecting' }), floor({})]],
  ['the floor was taken', [mine('granted'), mine('released')]],
])('a press is released once when %s', async (_what, floors) => {
  const { presses, did } = await onTheChannel();
  presses.start('ui');
  for (const floor of floors) presses.floorChanged(floor);
  presses.stop('ui');
  // The first stop has cleared the press, so this one finds nothing to end and no second release
  // goes out.
  presses.stop('ui');
  expect(did).toEqual([asked, givenBack]);
});

describe('whoever has spoken before the floor was granted', () => {
  const unheard = 'Nobody heard you. Please say it again.';
  const letGo = (presses: TalkPresses) => presses.stop('service');

  it.each<[string, (presses: TalkPresses) => void, (presses: TalkPresses) => unknown, string[]]>([
    ['a key', (presses) => presses.start('service'), (presses) => presses.stop('hardware'), [unheard]],
    ["a headset's button", (presses) => presses.start('service', 'headset'), letGo, [unheard]],
    [
      'taps on a headset',
      (presses) => presses.toggle('service'),
      (presses) => presses.toggle('service'),
      [unheard],
    ],
    // The button itself says it.
    ['a finger', (presses) => presses.start('ui'), (presses) => presses.stop('ui'), []],
  ])('is told so: by %s', async (_what, begin, end, said) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    // A wait counts as unheard above 400 ms, and only while the floor is still asked for. So 401
    // ms brings the words and 399 ms does not, and after 2 seconds with a grant somebody could
    // hear them.
    for (const [after, becomes, isUnheard] of [
      [401, 'requesting', true],
      // Too short for a word.
      [399, 'requesting', false],
      [2_000, 'granted', false],
    ] as const) {
      const { presses, did, spoken } = await onTheChannel();
      begin(presses);
      for (const status of ['requesting', becomes] as const) presses.floorChanged(mine(status));
      await vi.advanceTimersByTimeAsync(after);
      // `stop` tells whether they were unheard, but `toggle` returns nothing. For taps the
      // fallback fills in the expected value, so there only the spoken words and `howItEnded` are
      // really compared.
      expect(end(presses) ?? isUnheard).toBe(isUnheard);
      // The words wait for the headset before they are spoken, so the promises need a turn of the
      // fake clock first.
      await vi.advanceTimersByTimeAsync(100);
      expect([after, spoken]).toEqual([after, isUnheard ? said : []]);
      if (isUnheard) expect(presses.howItEnded).toBe('ptt.notHeard');
      // They ended it themselves, so `talkEnded` got no reason, and the next tap begins a new
      // talk.
      expect([did, presses.hasJustEndedByItself]).toEqual([[asked, givenBack], false]);
    }
  });

  it.each<[string, (presses: TalkPresses) => void]>([
    ['their own SOS', (presses) => presses.end({ byItself: false })],
    ['two taps for an SOS', (presses) => presses.stop('service', { isLetGo: false })],
    ['their leaving', (presses) => presses.startOver({ isTheirWish: true })],
  ])('is not asked to say it again where %s ended it', async (_what, end) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const { presses, spoken } = await onTheChannel();
    presses.start('service', 'headset');
    // One second is well past the 400 ms a word takes, so it is not the time that keeps this
    // silent. Each of the three ways passes `isLetGo: false`, and without a letting go nothing
    // counts as unheard.
    await vi.advanceTimersByTimeAsync(1_000);
    end(presses);
    await vi.advanceTimersByTimeAsync(100);
    expect(spoken).toEqual([]);
  });
});

it.each<[string, (presses: TalkPresses) => void, endedBy: string[]]>([
  ['a finger on the screen', (presses) => presses.start('ui'), ['finger']],
  ['a key', (presses) => presses.start('hardware'), ['key']],
  // Their release may have got lost: so a finger ends them, too.
  ['a key while the app was away', (presses) => presses.start('service'), ['finger', 'key']],
  [
    "a headset's button that is held",
    (presses) => presses.start('service', 'headset'),
    ['finger', 'headset'],
  ],
  ["a tap on a headset's button", (presses) => presses.toggle('service'), ['finger', 'headset']],
])('a talk by %s ends with what holds it, and not with what passes by', async (_what, begin, endedBy) => {
  const ends: Readonly<Record<string, (presses: TalkPresses) => void>> = {
    finger: (presses) => presses.stop('ui'),
    key: (presses) => presses.stop('hardware'),
    headset(presses) {
      // Null stands for a headset that is there, a time for when it went. Two calls are needed,
      // because headsetsChanged compares with the list it was given before, and only a headset
      // that was on it can go.
      for (const wentAt of [null, Date.now()]) presses.headsetsChanged(new Map([['Rider', wentAt]]));
    },
  };
  for (const [gone, end] of Object.entries(ends)) {
    const { presses, did } = await onTheChannel();
    begin(presses);
    end(presses);
    // `gone` stands on both sides only so that a failure names the end that went wrong.
    expect([gone, did]).toEqual([gone, endedBy.includes(gone) ? [asked, givenBack] : [asked]]);
    // Else its words would wait for the headset of a later test.
    presses.startOver({ isTheirWish: true });
  }
});

it('gives an ended press back before the next one asks', async () => {
  const { presses, did } = await onTheChannel();
  presses.start('ui');
  presses.floorChanged(mine('timeout'));
  // The timed-out press is over but still held, so `start` ends it before it pushes. The other way
  // round, the late release would give back the floor just asked for.
  presses.start('hardware');
  expect(did).toEqual([asked, givenBack, asked]);
});

describe('a press by a tap', () => {
  it('lasts until the next tap', async () => {
    const { presses, did } = await onTheChannel();
    presses.toggle('service');
    expect(did).toEqual([asked]);
    presses.toggle('service');
    expect(did).toEqual([asked, givenBack]);
  });

  it('ends with its floor: no finger would come up to end it', async () => {
    const { presses, did } = await onTheChannel();
    presses.toggle('service');
    // For a toggled press floorChanged calls `stop` itself, so the release is there though nobody
    // has touched anything.
    presses.floorChanged(mine('timeout'));
    expect(did).toEqual([asked, givenBack]);
  });
});

it('shows on the talk button that somebody talks by a key', async () => {
  const { presses } = await onTheChannel();
  const shown: boolean[] = [];
  presses.pressedElsewhere.subscribe((is) => shown.push(is));
  presses.start('ui');
  presses.stop('ui');
  presses.start('hardware');
  presses.floorChanged(mine('requesting'));
  presses.floorChanged(floor({ status: 'busy' }));
  presses.floorChanged(mine('granted'));
  presses.stop('hardware');
  // The first false is the value that a subscriber gets at once. The finger's press adds nothing,
  // and neither does "requesting", since only changes are passed on. After "busy" the key is still
  // held, so a later grant shows its talk again.
  expect(shown).toEqual([false, true, false, true, false]);
});

/**
 * Not local, so this is somebody else's floor. "granted" of this kind ends a talk only once that
 * talk had its own grant; "released" ends none.
 */
const ada = (status: PttFloorControlState['status']) => floor({ status, name: 'Ada' });

// In the third row Ada is granted the floor while this press is still asked for, and it stays on,
// because it may yet cut in. In the first row the same news comes after their own grant, and the
// talk is over.
it.each([
  ['somebody cuts in', [mine('granted'), ada('released'), ada('granted')], false],
  ['it is refused, whatever the reason', [floor({ status: 'denied', reasonCode: 'policy_denied' })], false],
  ['somebody was quicker, and may yet be cut in on', [ada('granted'), ada('released')], true],
  ['the one who was cut in on is said to have stopped', [mine('granted'), ada('released')], true],
])('shows a talk by a key or a tap only while it is one: %s', async (_when, floors, goesOn) => {
  for (const isTap of [false, true]) {
    const { presses, did } = await onTheChannel();
    if (isTap) presses.toggle('service');
    else presses.start('service');
    for (const floor of [mine('requesting'), ...floors]) presses.floorChanged(floor);
    expect(presses.pressedElsewhere.value).toBe(goesOn);
    // A lost tap gives its floor back at once. A lost key is still down, so its release is not due
    // yet, and only the button stops showing it.
    expect(did).toEqual(isTap && !goesOn ? [asked, givenBack] : [asked]);
  }
});

it('says a refusal aloud, once, to somebody who may not be looking', async () => {
  const { presses, spoken } = await onTheChannel();
  presses.start('ui');
  presses.floorChanged(mine('denied'));
  presses.stop('ui');
  expect(spoken).toEqual([]);

  presses.start('hardware');
  // The finger's press has left the floor at "denied". Without this step in between, the next
  // "denied" would repeat that status, and `refusalOf` passes over a status that hasn't changed.
  // The same rule keeps the second refusal below silent.
  presses.floorChanged(mine('requesting'));
  presses.floorChanged(mine('denied', { myPriority: 205, holderPriority: 310 }));
  presses.floorChanged(mine('denied'));
  presses.stop('hardware');
  expect(spoken).toEqual(['Somebody who ranks higher is talking.']);

  presses.floorChanged(floor({ status: 'busy' }));
  presses.start('service');
  // Both presses are refused, but only the one by "service" is spoken, so one new text is expected
  // and not two.
  presses.start('ui');
  expect(spoken.slice(1)).toEqual(['You do not have permission to talk right now.']);
});

it('says that the channel is not back, whether a press finds that out or it was known before', async () => {
  const { presses, spoken } = await onTheChannel();
  presses.toggle('service');
  // This ends the tapped press and says why. The next tap is refused by `start` itself, from the
  // stored floor, and has to give the same words.
  presses.floorChanged(floor({ status: 'reconnecting' }));
  expect(spoken).toEqual(['Reconnecting...']);
  presses.toggle('service');
  expect(spoken).toEqual(['Reconnecting...', 'Reconnecting...']);
});

it.each<[string, (presses: TalkPresses) => void, object, string[]]>([
  ['by a headset', (presses) => presses.toggle('service'), {}, ['Nobody else is here']],
  [
    'by a key in their pocket',
    (presses) => presses.start('hardware'),
    { away: true },
    ['Nobody else is here'],
  ],
  ['by a key, and sees the screen', (presses) => presses.start('hardware'), {}, []],
  [
    'by a headset, to somebody who left at its end',
    (presses) => presses.toggle('service'),
    { before: false },
    [],
  ],
  ['by a headset, until somebody came', (presses) => presses.toggle('service'), { after: false }, []],
])('tells whoever talked %s whether nobody was there', async (_how, begin, now, said) => {
  const { before = true, after = true, away = false } = now as Record<string, boolean>;
  const { session, presses, spoken } = await onTheChannel();
  onTestFinished(() => appLifecycle.next('resumed'));
  if (away) appLifecycle.next('paused');
  // Set before the press, because `start` keeps a copy of it. The words come only if they were
  // alone at both ends of the talk: a colleague who came or left in between may have heard them.
  session.isAlone.next(before);
  begin(presses);
  presses.floorChanged(mine('granted'));
  session.isAlone.next(after);
  presses.stop('service');
  await soon();
  expect(spoken).toEqual(said);
});

describe('the sound of a press', () => {
  // Each call gives a list of its own. The two sounds are replaced here, and restoreAllMocks puts
  // them back after the test.
  const played = () => {
    const sounds: string[] = [];
    vi.spyOn(AudioPlayerHelper, 'playPress').mockImplementation(() => void sounds.push('press'));
    vi.spyOn(AudioPlayerHelper, 'playRelease').mockImplementation(() => void sounds.push('release'));
    return sounds;
  };

  it('comes with the talk and with its end, and not after a refusal', async () => {
    const sounds = played();
    const { presses } = await onTheChannel();
    presses.start('ui');
    await soon();
    presses.stop('ui');
    await soon();
    expect(sounds).toEqual(['press', 'release']);
    presses.start('ui');
    // The refusal comes before the wait for the headset is through. The press is over by then, so
    // its sound is dropped, and as no talk was on when the finger came up, no release sound
    // follows either.
    presses.floorChanged(mine('denied'));
    await soon();
    presses.stop('ui');
    await soon();
    expect(sounds).toEqual(['press', 'release']);
  });

  const hasEnded = 'Your talk has ended.';

  // The last row differs because a refusal of their own press is spoken at once, without going
  // through `talkEnded`: no release sound, and the next tap may begin a talk. In the other rows
  // the end is told by sound and words, and a tap soon after is taken as meant to end it.
  it.each<[string, PttFloorControlState[], string[], string, isMeantToEnd: boolean]>([
    ['the service ends it', [mine('granted'), mine('released')], ['press', 'release'], hasEnded, true],
    [
      'somebody who ranks higher takes the floor',
      [mine('granted'), ada('granted')],
      ['press', 'release'],
      hasEnded,
      true,
    ],
    [
      'the line breaks',
      [mine('granted'), floor({ status: 'reconnecting' })],
      ['press', 'release'],
      hasEnded,
      true,
    ],
    [
      'the service never answers',
      [mine('requesting'), mine('timeout')],
      ['press', 'release'],
      'Nobody heard you. Please say it again.',
      true,
    ],
    [
      'somebody was quicker',
      [mine('requesting'), ada('busy')],
      ['press', 'release'],
      'You do not have permission to talk right now.',
      true,
    ],
    [
      'it is refused in words',
      [mine('requesting'), mine('denied')],
      ['press'],
      'You do not have permission to talk right now.',
      false,
    ],
  ])('tells whoever does not look that %s, and a tap that comes then begins nothing', async (...row) => {
    const [, floors, heard, words, isMeantToEnd] = row;
    const sounds = played();
    const { presses, spoken } = await onTheChannel();
    presses.toggle('service');
    // Gives the press sound time to play. A newer cue cancels one that still waits, so without
    // this the release would be the only sound.
    await soon();
    for (const one of floors) presses.floorChanged(one);
    await soon();
    expect([sounds, spoken, presses.hasJustEndedByItself]).toEqual([heard, [words], isMeantToEnd]);
    // Uses up the one tap that is answered with a sound instead of a talk.
    presses.sayItHasEnded();
    expect(presses.hasJustEndedByItself).toBe(false);
  });

  it.each<[string, PttFloorControlState[], string]>([
    ['somebody was quicker', [ada('granted')], 'ptt.mayNotTalkNow'],
    ['the service names who was quicker', [ada('granted'), ada('busy')], 'ptt.mayNotTalkNow'],
    [
      'somebody calls for help',
      [floor({ status: 'busy', reasonCode: 'sos_priority_active' })],
      'ptt.mayNotTalkNow',
    ],
    [
      'nobody could have heard them',
      [floor({ status: 'denied', reasonCode: 'microphone_unavailable', local: true })],
      'ptt.noMicrophone',
    ],
    ['the service never answers', [mine('timeout')], 'ptt.notHeard'],
    ['a talk was taken over', [mine('granted'), ada('granted')], 'ptt.talkHasEnded'],
  ])('is no end of a talk that had not begun, for a screen reader: %s', async (_what, floors, words) => {
    const { presses } = await onTheChannel();
    presses.start('ui');
    for (const one of [mine('requesting'), ...floors]) presses.floorChanged(one);
    // In the first row this call sets the words, since Ada's grant leaves the waiting press as it
    // was. In the others floorChanged has set them already, and `stop` keeps them because the talk
    // is over.
    presses.stop('ui', { byItself: true });
    expect(presses.howItEnded).toBe(words);
    // That was another press.
    presses.floorChanged(ada('granted'));
    presses.start('hardware');
    expect(presses.howItEnded).toBe('ptt.mayNotTalkNow');
  });

  it('is followed by words in the ear, and until those were heard no tap begins a talk', async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const { presses, spoken } = await onTheChannel();
    // The real controller is shared, so its list is emptied when the test ends, after the
    // subscription is gone.
    const { headsets } = AudioRouteController.instance;
    const following = headsets.subscribe((now) => presses.headsetsChanged(now));
    onTestFinished(() => {
      following.unsubscribe();
      headsets.next(new Map());
    });
    headsets.next(new Map([['Rider', null]]));
    speakCuesWith(async (text) => {
      spoken.push(text);
      await new Promise((said) => setTimeout(said, 1_200));
      return true;
    });
    presses.toggle('service');
    presses.floorChanged(mine('granted'));
    // The talk ends as its headset goes. The words wait for it to come back, and as long as they
    // wait there is no time at which they were heard, so even a minute later a tap still counts as
    // meant for the old talk.
    headsets.next(new Map([['Rider', Date.now()]]));
    await vi.advanceTimersByTimeAsync(60_000);
    expect([spoken, presses.hasJustEndedByItself]).toEqual([[], true]);
    headsets.next(new Map([['Rider', null]]));
    // The words take 1,200 ms and the time to react lasts 3,000 ms after them, which makes 4,200.
    // At 4,100 a tap still belongs to the ended talk, and at 4,300 it no longer does.
    await vi.advanceTimersByTimeAsync(4_100);
    expect([spoken, presses.hasJustEndedByItself]).toEqual([[hasEnded], true]);
    await vi.advanceTimersByTimeAsync(200);
    expect(presses.hasJustEndedByItself).toBe(false);

    // A watch that has gone is no headset that they wait for.
    headsets.next(new Map([...headsets.value, ['Watch', Date.now()]]));
    presses.floorChanged(floor({}));
    presses.toggle('service');
    for (const status of ['granted', 'reconnecting'] as const) presses.floorChanged(mine(status));
    await vi.advanceTimersByTimeAsync(4_300);
    expect([spoken, presses.hasJustEndedByItself]).toEqual([[hasEnded, hasEnded], false]);
  });

  it.each([
    [true, false, []],
    [false, true, [hasEnded]],
  ])('needs no words where they leave the channel themselves: %s', async (isTheirWish, isMeant, said) => {
    const { presses, spoken } = await onTheChannel();
    presses.toggle('service');
    presses.floorChanged(mine('granted'));
    // With `isTheirWish` the end carries no reason, so nothing is told, and whatever was still
    // waiting to be said is cancelled as well.
    presses.startOver({ isTheirWish });
    await soon();
    expect([presses.hasJustEndedByItself, spoken]).toEqual([isMeant, said]);
  });

  it('is all that they get where nothing can be said, so that a tap begins no talk however late it comes', async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const { presses } = await onTheChannel();
    // Must follow onTheChannel, which sets a speaker of its own. False means that the words were
    // not heard, so the time of hearing stays open, even after ten minutes.
    speakCuesWith(async () => false);
    presses.toggle('service');
    for (const status of ['granted', 'released'] as const) presses.floorChanged(mine(status));
    await vi.advanceTimersByTimeAsync(600_000);
    expect(presses.hasJustEndedByItself).toBe(true);
    // A new press forgets the last talk, and since they end this one themselves, nothing is left
    // to be told.
    presses.start('hardware');
    presses.stop('hardware');
    expect(presses.hasJustEndedByItself).toBe(false);
  });

  it("alone tells of a refusal during a colleague's SOS", async () => {
    const sounds = played();
    const { presses, spoken } = await onTheChannel();
    OnTheAir.instance.hold('sos', 'sos');
    onTestFinished(() => OnTheAir.instance.hold('sos', null));
    presses.toggle('service');
    await soon();
    presses.floorChanged(mine('denied'));
    await soon();
    presses.floorChanged(floor({ status: 'busy' }));
    presses.start('service');
    await soon();
    // The first two sounds belong to the press and its refusal. The third answers the second
    // press, which is refused before it is asked for and so has no press sound.
    expect([sounds, spoken]).toEqual([['press', 'release', 'release'], []]);
  });

  it('keeps nobody waiting, and is left out when it is too late', async () => {
    const sounds = played();
    const { presses, did } = await onTheChannel();
    // Holds the place until `start` runs: the promise's executor is called at once and puts the
    // real resolver here. Only the first wait is held up, so the release sound takes the usual
    // way.
    let hear = (_can: boolean) => {};
    const headset = vi.spyOn(AudioRouteController.instance, 'untilTheHeadsetCanHear');
    headset.mockImplementationOnce(() => new Promise((resolve) => (hear = resolve)));
    presses.start('ui');
    expect(did).toEqual([asked]);
    presses.stop('ui');
    // The headset is ready only now, but the release has become the newest cue, so the sound of
    // the press is dropped rather than played after it.
    hear(true);
    await soon();
    expect(sounds).toEqual(['release']);

    headset.mockResolvedValueOnce(false);
    presses.start('ui');
    await soon();
    expect(sounds).toEqual(['release']);
  });
});

it('tells on the phone’s notice who is talking', async () => {
  const { store } = await onTheChannel();
  const isHeard = { ...noSocketRepository, voiceWay: new BehaviorSubject<VoiceWay>('open') };
  // The name found for the socket id wins over the one that came with the floor, so "Control Room"
  // is shown as "Ada Lovelace". Every other id falls through to the default hook.
  sessionHooks.fill({
    nameOver: (id, given) => (id === 's-ada' ? 'Ada Lovelace' : noSessionHooks.nameOver(id, given)),
  });
  onTestFinished(() => sessionHooks.fill(noSessionHooks));
  const news = [
    mine('requesting'),
    mine('granted'),
    floor({ status: 'granted', name: ' Ada ' }),
    floor({ status: 'granted', name: 'Control Room', holderSocketId: 's-ada' }),
    floor({ status: 'busy' }),
    floor({ status: 'reconnecting' }),
    mine('denied'),
  ];
  expect(news.map((floor) => floorNotificationLine(floor, isHeard, store))).toEqual([
    'Asking for the channel…',
    "You're talking.",
    'Ada is talking.',
    'Ada Lovelace is talking.',
    'Someone is talking.',
    'Reconnecting to your channel…',
    "You're on the channel. Ready when you are.",
  ]);
  const whisper = { ...whisperToMe, name: 'Control Room', socketId: 's-ada' };
  const whisperedTo = {
    ...isHeard,
    whisperToMe: new BehaviorSubject<WhisperModel | null>(whisper),
  };
  // Their own talk is named before a whisper to them, and the whisper before an idle channel.
  expect(
    [mine('granted'), floor({})].map((floor) => floorNotificationLine(floor, whisperedTo, store)),
  ).toEqual(["You're talking.", 'Ada Lovelace is whispering to you. Only you can hear it.']);
  // Both whispers are set here, and the one they speak themselves is the one told.
  const whispering = { ...whisperedTo, whisperingTo: new BehaviorSubject<string | null>('s-ada') };
  expect(floorNotificationLine(floor({}), whispering, store)).toBe(
    "You're whispering to Ada Lovelace. Only they can hear you.",
  );
  const cut = (speakerOutputMuted: boolean) =>
    Object.assign(AudioRouteController.instance, { speakerOutputMuted });
  cut(true);
  onTestFinished(() => void cut(false));
  expect(floorNotificationLine(floor({}), whisperedTo, store)).toBe(
    'Ada Lovelace is whispering to you. You cannot hear it: your phone speaker is cut.',
  );
  const hearNobody = 'You hear nobody: your phone speaker is cut.';
  expect(floorNotificationLine(floor({}), isHeard, store)).toBe(hearNobody);
  const isUnheard = { ...isHeard, voiceWay: new BehaviorSubject<VoiceWay>('noMicrophone') };
  // The speaker is still cut at this point, so this also shows that a broken microphone is told
  // first.
  expect(floorNotificationLine(floor({}), isUnheard, store)).toBe('Your microphone does not work.');
  // They may only listen.
  await store.setStringValue('customer_channel_cache', '{"policy_revision":2,"channels":[]}');
  expect(floorNotificationLine(floor({}), isHeard, store)).toBe(hearNobody);
});

const ready = "You're on the channel. Ready when you are.";
// The two broken ways are told whether they talk or not. "opening" matters only during a talk, so
// in silence the notice stays as it is on an open way.
it.each<[VoiceWay, string, string]>([
  ['noMicrophone', 'Your microphone does not work.', 'Your microphone does not work.'],
  ['refused', 'Your voice does not go out.', 'Your voice does not go out.'],
  ['opening', 'Connecting...', ready],
  ['open', "You're talking.", ready],
])('says on the phone’s notice whether they are heard while the way is %s', async (way, talking, silent) => {
  const { store } = await onTheChannel();
  const session = { ...noSocketRepository, voiceWay: new BehaviorSubject(way) };
  const lines = [mine('granted'), floor({})].map((now) => floorNotificationLine(now, session, store));
  expect(lines).toEqual([talking, silent]);
});
