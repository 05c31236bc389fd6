/*
 * Drives `TalkButtonModel` by sending values through subjects and reads what it makes of them: the
 * button, the floor card and the line about the speaker's network. A new store, tuning and model
 * are made before each test, while the session, the service and the links are shared by the whole
 * file, so what a test changes there is mostly put back when it ends. Starts and stops of the
 * microphone end up in `log`. One group joins the model to real `TalkPresses` and a real
 * `ButtonHold`, to check that the finger, the talk and the screen agree.
 */
import { BehaviorSubject, merge } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ActiveRestriction, ActiveRestrictionStore } from '../account/rights/ActiveRestriction.ts';
import type { WhisperModel } from '../channel/records/WhisperModel.ts';
import type { VoiceWay } from '../channel/sound/VoiceWay.ts';
import '../ui/texts/homeTexts.ts';
import type { ChannelLink } from '../channel/bloc/nextChannelLink.ts';
import { nobodyHere } from '../channel/bloc/ParticipantsBloc.ts';
import { TalkPresses } from '../channel/bloc/TalkPresses.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { PttFloorControlState } from '../channel/PttFloorControlState.ts';
import { Participant } from '../channel/records/Participant.ts';
import type { SosModel } from '../channel/records/SosModel.ts';
import '../channel/session/noSessionHooks.fixture.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { LinkReading } from '../network/LinkWatch.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { ButtonHold } from '../voice/ButtonHold.ts';
import { voicesWaitForATouch } from '../voice/VoicePlayer.ts';
import { TalkButtonModel } from './TalkButtonModel.ts';
import type { TuningState } from './tuning/TuningState.ts';

/**
 * Tests name just the fields that matter to them and spread them over the idle floor.
 */
type Floor = Partial<PttFloorControlState>;

const whisper = { room: 'harbour', name: 'Ben', socketId: 's-ben', target: 's-ada', producerId: 'p' };
/**
 * A greater number ranks higher here. Against her 305, somebody with 410 may cut in, while
 * somebody with 305 or 205 may not.
 */
const ada = { status: 'granted', name: 'Ada', holderPriority: 305 } as const;
/**
 * Just the link differs between tests. The channel they are on comes from `room_name` in the
 * store.
 */
const tuned = (link: ChannelLink): TuningState => ({
  channels: [],
  isLoading: false,
  failure: null,
  selected: 'Harbour',
  selectedId: '',
  link,
});

/**
 * These four are made anew before each test, so nothing outside a test or a hook may read them
 * while the file loads.
 */
let store: SharedPrefsStorageService;
let log: string[];
let tuning: { state: BehaviorSubject<TuningState> };
let model: TalkButtonModel;
/**
 * One object for the whole file. Whoever needs a service with other properties makes a copy, as
 * `pressing` does.
 */
const service = {
  ...noSocketRepository,
  participants: [] as readonly Participant[],
  whisperToMe: new BehaviorSubject<WhisperModel | null>(null),
  whisperingTo: new BehaviorSubject<string | null>(null),
};
/**
 * The parts of a session that the model reads, with subjects that tests can push. It keeps its
 * values from one test to the next.
 */
const session = {
  floor: new BehaviorSubject<PttFloorControlState>(PttFloorControlState.idle),
  sosCalls: new BehaviorSubject<readonly SosModel[]>([]),
  callersCutOff: [] as readonly SosModel[],
  ownSos: new BehaviorSubject(OwnSos.none),
  voiceWay: new BehaviorSubject<VoiceWay>('open'),
  isAlone: new BehaviorSubject(false),
  pressedElsewhere: new BehaviorSubject(false),
  startRecord: (source: string) => void log.push(`start ${source}`),
  // `push` returns the new length, which is at least 1, so this writes to the log and returns
  // false each time. After one start the length becomes 2, and 2 is not 0.
  stopRecord: (source: string) => log.push(`stop ${source}`) === 0,
  talk: {
    isOn: false,
    isHeldOnAHeadset: false,
    over: new BehaviorSubject<object | null>(null),
    hasJustEndedByItself: false,
    sayItHasEnded() {},
    howItEnded: 'ptt.talkHasEnded' as const,
    // Asks the real rules and not a copy of them. It makes a new `TalkPresses` for each question,
    // since `store` is replaced before each test and one made here would keep the wrong one.
    whyNot: (floor: PttFloorControlState) => new TalkPresses(service, store).whyNot(floor),
  },
  // A getter, so spreading the session reads it once and keeps streams of this session's floor. A
  // test that brings another floor therefore has to give its own `changes` as well.
  get changes() {
    const { floor, sosCalls, voiceWay, isAlone } = this;
    const { whisperToMe, whisperingTo } = service;
    // Cutting the phone's speaker changes what the card says, though nothing happens on the
    // channel.
    const { changes } = AudioRouteController.instance;
    const heard = [floor, sosCalls, voiceWay, isAlone];
    return merge(...heard, whisperToMe, whisperingTo, changes);
  },
};
/**
 * The person's own network, as opposed to the quality that comes with each participant.
 */
const myLink = new BehaviorSubject<LinkReading>(LinkReading.unknown);
const participants = {
  state: new BehaviorSubject(nobodyHere),
};
const hearWhisper = (heard: typeof whisper | null) => service.whisperToMe.next(heard);

// The order counts: the store and the shared subjects are settled first, and the model is opened
// last, so it starts from a free floor on a joined channel.
beforeEach(async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  // Gives the session the real directory, so names in the messages follow what the directory
  // learns.
  sessionHooks.fill({ nameOver: (id, given) => DirectoryNames.instance.nameOver(id, given) });
  log = [];
  store = await memoryPrefs();
  // Everything is allowed there.
  await store.setStringValue('active_server_id', 'local_mock');
  await store.setStringValue('room_name', 'harbour');
  // The floor and the whisper outlive a test, so they are cleared before the next model listens to
  // them.
  session.floor.next(PttFloorControlState.idle);
  hearWhisper(null);
  tuning = { state: new BehaviorSubject(tuned('onTheChannel')) };
  model = new TalkButtonModel({ store, tuning, session, participants, myLink });
  model.open();
});
// The subjects live on after the test, so its model is closed before the next one opens on them.
afterEach(() => {
  model.close();
  vi.restoreAllMocks();
});

// The columns are the floor, whether the button can be pressed, the line on the card, and what a
// blocked press is told. A name of one blank counts as no name and becomes "Someone". After a
// refused right the card says so, yet the button stays enabled and has no message. The rows with
// 305, 205 and 410 cover the three outcomes of comparing ranks.
it.each<[string, Floor, boolean, string, string | null]>([
  ['nobody speaks', {}, true, 'Nobody is speaking.', null],
  ['the person speaks', { status: 'granted', local: true }, true, 'You are speaking...', null],
  [
    'somebody of the same rank speaks',
    { ...ada, myPriority: 305 },
    false,
    'Ada is speaking...',
    'Ada is speaking. You cannot talk right now.',
  ],
  [
    'somebody of a higher team speaks',
    { ...ada, status: 'busy', myPriority: 205 },
    false,
    'Ada is speaking...',
    'Ada is speaking. You cannot talk right now. Their team is ranked above yours.',
  ],
  ['a person of lower rank speaks', { ...ada, myPriority: 410 }, true, 'Ada is speaking...', null],
  [
    'somebody without a name speaks',
    { status: 'granted', name: ' ' },
    false,
    'Someone is speaking...',
    'Someone is speaking. You cannot talk right now.',
  ],
  [
    'the right was refused',
    { status: 'denied', reasonCode: 'ptt_not_allowed', local: true },
    true,
    'You may not talk on this channel right now.',
    null,
  ],
  ['the connection is being made again', { status: 'reconnecting' }, false, 'Reconnecting...', null],
])('when %s', (_what, floor, enabled, line, blockedMessage) => {
  // Fields that a row leaves out are those of the idle floor, and nothing remains from the row
  // before.
  session.floor.next({ ...PttFloorControlState.idle, ...floor });
  expect(model.button.value).toMatchObject({ enabled, blockedMessage });
  expect(model.floor.value.line).toBe(line);
});

// Follows one speaker through a change of name, a whisper and their leaving. The floor is sent
// once, so the new name has to arrive without another event from the channel.
it('calls whoever speaks as the directory does by now, also once they have left, and says that they are a guest', () => {
  // `fromJson` may give nothing, which is why the lists below are built with a condition.
  const guest = Participant.fromJson({ socket_id: 's-guest', user_id: 90, name: 'Ada' });
  // Ties the socket `s-guest` to the user 90. The entry that comes later knows just the user, and
  // the floor just the socket.
  DirectoryNames.instance.metOnTheChannel(guest ? [guest] : []);
  participants.state.next({ ...nobodyHere, participants: guest ? [guest] : [] });
  session.floor.next({ ...PttFloorControlState.idle, ...ada, holderSocketId: 's-guest' });
  expect(model.floor.value.line).toBe('Ada is speaking...');
  // The same id, 90, now with another name and a role. The card and the message on the button must
  // both change.
  DirectoryNames.instance.rememberAll([{ id: 90, name: 'Ada L.', handle: '', role: 'Guest' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  expect(model.floor.value.line).toBe('Ada L. (Guest) is speaking...');
  expect(model.button.value.blockedMessage).toMatch(/^Ada L\. \(Guest\) is speaking/);
  // The whisper itself says "Ben", but its socket is that of the guest, and the expected line
  // shows that the socket decides.
  hearWhisper({ ...whisper, socketId: 's-guest' });
  expect(model.floor.value.line).toBe('Ada L. (Guest) is whispering to you...');
  // With nobody left in the list, the name can't come from there any more, and it must still be
  // the one from the directory.
  participants.state.next(nobodyHere);
  hearWhisper(null);
  expect(model.floor.value.line).toBe('Ada L. (Guest) is speaking...');
});

// Their own talk goes before a whisper. The whisper is not lost meanwhile: once the floor is
// released, the card turns to it without being told again.
it('says of their own talk that it is on, whoever begins to whisper to them meanwhile', () => {
  session.floor.next({ ...PttFloorControlState.idle, status: 'granted', local: true });
  hearWhisper(whisper);
  expect(model.floor.value.line).toBe('You are speaking...');
  session.floor.next({ ...PttFloorControlState.idle, status: 'released', local: true });
  expect(model.floor.value.line).toBe('Ben is whispering to you...');
});

it('says of their own talk whether anybody else is there', () => {
  onTestFinished(() => session.isAlone.next(false));
  session.floor.next({ ...PttFloorControlState.idle, status: 'granted', local: true });
  const hints = [model.floor.value.hint];
  // Goes to true and back, since a hint that came but never went away would pass a check of the
  // first step alone.
  for (const isAlone of [true, false]) {
    session.isAlone.next(isAlone);
    hints.push(model.floor.value.hint);
  }
  const live = 'Voice is live on this channel.';
  expect(hints).toEqual([live, 'Nobody else is here', live]);
});

// Two ways lead to the same hint. First the floor carries the reason of a press that was not sent,
// and an idle floor clears it. Then the floor stays idle and the model is told that the button was
// held in vain.
it('asks for another press after one that nobody could have heard', () => {
  session.floor.next(PttFloorControlState.refused('denied', 'voice_not_sent'));
  expect(model.floor.value.hint).toBe('Release and try again.');
  session.floor.next(PttFloorControlState.idle);
  expect(model.floor.value.hint).toBe('Hold PTT to request the talk floor.');
  model.heldInVain(true);
  expect(model.floor.value.hint).toBe('Release and try again.');
});

// The press in vain comes first, because `wordsFor` speaks of a restriction on a free floor just
// when both hold. Taking the restriction away brings back the line about nobody speaking, even
// though the button still counts as held in vain.
it('tells whoever is restricted in the middle of a talk that they may not, and not to try again', () => {
  const { instance } = ActiveRestrictionStore;
  model.heldInVain(true);
  instance.update(ActiveRestriction.fromJson({ level: 'red', permanent: true, restricts: ['talk'] }));
  expect(model.floor.value).toMatchObject({
    line: 'You may not talk on this channel right now.',
    hint: 'SOS still works.',
  });
  instance.update(null);
  expect(model.floor.value.line).toBe('Nobody is speaking.');
});

it('lets whoever ranks higher cut in, and asks them to think twice', () => {
  // 410 against 305, so cutting in is allowed and the button carries a warning.
  session.floor.next({ ...PttFloorControlState.idle, ...ada, myPriority: 410 });
  const { mayCutIn, cutInHint } = model.button.value;
  expect([mayCutIn, cutInHint.startsWith('Your rank is higher than Ada.')]).toEqual([true, true]);
  // Whatever else keeps them from talking holds for the button, too.
  const card = () => ({ title: '', line: '', hint: '', look: 'blocked' }) as const;
  // A reason made up for this test, with every part that a real one has. Its content does not
  // matter, just that there is one.
  const whyNot = { look: 'blocked', notice: () => '', card, refusal: () => 'Not now.' } as const;
  // `session.talk` is shared, and the spy is taken off again by `restoreAllMocks` after the test.
  vi.spyOn(session.talk, 'whyNot').mockReturnValue(whyNot);
  // The floor says what it said before. It is sent again because the spy alone announces no
  // change.
  session.floor.next({ ...session.floor.value });
  expect(model.button.value).toMatchObject({ mayCutIn: false, cutInHint: '', blockedBySpeaker: true });
});

// First somebody whispers to them, then they whisper themselves while that is still going on, and
// their own whisper is what the messages tell of.
it('keeps the channel quiet while somebody whispers to the person, or they do', () => {
  hearWhisper(whisper);
  expect(model.button.value).toMatchObject({
    enabled: false,
    whisperedTo: true,
    blockedMessage: 'Ben is speaking. You cannot talk right now.',
  });
  expect(model.floor.value.line).toBe('Ben is whispering to you...');

  // Hides the floor of the same name from the top of the file: here it is a participant.
  const ada = Participant.fromJson({ socket_id: 's-ada', name: 'Ada' });
  service.participants = ada ? [ada] : [];
  // Carries a socket id and no name. The name in the message is found in `service.participants`,
  // which is why that list is filled first.
  service.whisperingTo.next('s-ada');
  expect(model.button.value).toMatchObject({
    enabled: false,
    whisperedTo: true,
    blockedMessage: 'You are whispering to Ada...',
  });
  expect(model.floor.value).toMatchObject({
    line: 'You are whispering to Ada...',
    hint: 'Only they can hear you. The channel cannot.',
  });
  // The service is shared, and a whisper left on here would block the button in the tests that
  // follow.
  service.whisperingTo.next(null);
});

// Each row holds a function, so the whisper or the talk begins inside the test, after the shared
// subjects have been cleared.
it.each<[string, () => void, string]>([
  ['a whisper', () => hearWhisper(whisper), 'Only you can hear this. The channel cannot.'],
  [
    'a talk',
    () => session.floor.next({ ...PttFloorControlState.idle, ...ada }),
    'Voice is live on this channel.',
  ],
])('does not say that %s is heard while the sound is cut', async (_what, begins, usually) => {
  const controller = AudioRouteController.instance;
  // The controller is a single instance for the whole app, and the tests after this one expect to
  // hear.
  onTestFinished(() => controller.setSpeakerOutputMuted(false));
  begins();
  const hints = [model.floor.value.hint];
  // The same hint must come back once the sound is on again, so the list holds before, during and
  // after.
  for (const isCut of [true, false]) {
    await controller.setSpeakerOutputMuted(isCut);
    hints.push(model.floor.value.hint);
  }
  expect(hints).toEqual([usually, 'You cannot hear this: your phone speaker is cut.', usually]);
});

// On a free floor the cut speaker takes the line. A call for help takes that line over, and the
// words about the speaker move to the hint, so neither hides the other.
it('says that they hear nobody while the sound is cut, also to whoever reads that somebody needs help', async () => {
  const controller = AudioRouteController.instance;
  onTestFinished(() => controller.setSpeakerOutputMuted(false));
  await controller.setSpeakerOutputMuted(true);
  const hearNobody = 'You hear nobody: your phone speaker is cut.';
  expect(model.floor.value).toMatchObject({
    line: hearNobody,
    hint: 'Hold PTT to request the talk floor.',
  });
  // `callOf` is declared further down, which works because this runs after the whole file has been
  // loaded.
  session.sosCalls.next([callOf('Ada')]);
  onTestFinished(() => session.sosCalls.next([]));
  expect(model.floor.value).toMatchObject({ line: 'Ada needs help', hint: hearNobody });
});

// The room and the channel both go away in the middle of a talk. The stop must still reach the
// session, or the microphone would stay open.
it('ends every talk that it began, whatever has changed meanwhile', async () => {
  model.start();
  await store.removeKey('room_name');
  tuning.state.next(tuned('notOnAChannel'));
  model.stop();
  expect(log).toEqual(['start ui', 'stop ui']);
  // A new talk is another matter: without a channel nothing starts, so the log keeps its two
  // entries.
  model.start();
  expect(log).toHaveLength(2);
});

// A press by a screen reader is one click to begin and one to end. If the talk ended by itself
// just before the second click, that click must not begin a new talk.
it('opens no microphone for a press without a finger that is to end what has ended by itself', () => {
  // A copy with a flag of its own, so the shared talk stays as it was. Telling that it has ended
  // clears the flag, and so it works once.
  const talk = {
    ...session.talk,
    hasJustEndedByItself: true,
    sayItHasEnded: () => Object.assign(talk, { hasJustEndedByItself: false }),
  };
  const { press } = new TalkButtonModel({
    store,
    tuning,
    session: { ...session, talk },
    participants,
    myLink,
  });
  // The button comes from the model that is open, and what a press does comes from the one that
  // was made here.
  const hold = new ButtonHold({ ...model.button.value, ...press });
  // The first click uses up the flag and starts nothing. The second finds it cleared and opens the
  // microphone.
  hold.down('screenReader', 'click');
  expect([talk.hasJustEndedByItself, log]).toEqual([false, []]);
  hold.down('screenReader', 'click');
  expect(log).toEqual(['start ui']);
  hold.end();
});

// A `BehaviorSubject` gives its value on subscribing, which is the one call expected. An equal
// list of participants and a released floor leave the button as it was, so they must add none.
it('says nothing new to the screen as long as nothing on it changes', () => {
  const drawn = vi.fn();
  model.button.subscribe(drawn);
  participants.state.next({ ...participants.state.value });
  session.floor.next({ ...PttFloorControlState.idle, status: 'released', name: 'Ada' });
  expect(drawn).toHaveBeenCalledTimes(1);
});

describe('the button under a finger', () => {
  // With two values for `local` and three holders, these eight make 48 floors for each answer of
  // the service.
  const statuses = [
    'idle',
    'requesting',
    'granted',
    'busy',
    'denied',
    'timeout',
    'released',
    'reconnecting',
  ] as const;
  // The person has 305 in these tests, so 204 is below them and 410 above, and the third has a
  // reason in place of a rank.
  const holders: Floor[] = [
    { holderPriority: 204 },
    { holderPriority: 410 },
    { reasonCode: 'sos_priority_active' },
  ];

  // Puts a finger on a button that is wired to real presses. `becomes` is what changes in the
  // service just before the press without any event, so the button still shows the state from
  // before.
  async function pressing(becomes: Partial<typeof service> = {}) {
    await store.setStringValue('display_name', 'Kim');
    // A copy, so that `becomes` does not reach the shared service. The presses hold this same
    // object and see the change.
    const voice = { ...service };
    const talk = new TalkPresses(voice, store);
    const now = new TalkButtonModel({
      store,
      tuning,
      participants,
      myLink,
      session: {
        ...session,
        talk,
        floor: talk.floor,
        changes: merge(talk.floor, session.changes),
        pressedElsewhere: talk.pressedElsewhere,
        // Starts and stops go to the real presses here, so `log` stays empty in this group.
        startRecord: (source) => talk.start(source),
        stopRecord: (source, how) => talk.stop(source, how),
      },
    });
    now.open();
    const hold = new ButtonHold({ ...now.button.value, ...now.press });
    // Each new button goes to the hold, as the screen would pass it on. `press` is read again each
    // time, since it may have changed with the button.
    now.button.subscribe((button) => hold.take({ ...button, ...now.press }));
    // Must come after the model has drawn the button and before the finger goes down, or there
    // would be no gap between the two to test.
    Object.assign(voice, becomes);
    hold.down(1, 'touch');
    // The hold goes first, while the model that it calls is still open.
    const end = () => {
      hold.end();
      now.close();
    };
    return { talk, hold, end };
  }

  /** The finger is down, and the service has answered. */
  async function talking(answer: 'requesting' | 'granted') {
    const { talk, hold, end } = await pressing();
    // The rank is part of the floor, so the floors that tests build from this one keep it.
    const floor = { ...PttFloorControlState.idle, myPriority: 305 };
    talk.floorChanged({ ...floor, status: answer, local: true });
    // Checks the starting point: without a talk on both sides, the tests that follow would compare
    // false with false.
    expect([hold.isOn, talk.isOn]).toEqual([true, true]);
    return { talk, hold, floor, end };
  }

  it.each(['requesting', 'granted'] as const)(
    'shows a talk for as long as there is one, whatever becomes of the floor that was %s',
    async (answer) => {
      for (const status of statuses) {
        for (const local of [true, false]) {
          for (const holder of holders) {
            // A new press for each floor, because a talk that one floor has ended could not be
            // ended by the next.
            const { talk, hold, floor, end } = await talking(answer);
            talk.floorChanged({ ...floor, ...holder, status, local });
            // Compares the finger with the talk and does not say which floors end it. The first
            // three values are equal on both sides and are there so that a failure names its
            // floor.
            expect([status, local, holder, hold.isOn]).toEqual([status, local, holder, talk.isOn]);
            end();
          }
        }
      }
    },
  );

  it('tells whoever lets go before the channel is theirs that nobody heard them', async () => {
    // Before the press, so that whatever timers it sets are under the test's control.
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const { talk, hold, end } = await pressing();
    // Half a second with the finger down and still no answer from the service.
    vi.advanceTimersByTime(500);
    hold.up(1, 'touch');
    // `ended` is for a talk that they let go of themselves. One that stopped under their finger is
    // `over`, as the tests below expect.
    expect([hold.look.value, talk.howItEnded]).toEqual(['ended', 'ptt.notHeard']);
    end();
  });

  // The service already knows of the whisper when the finger goes down, but the button still looks
  // free. The presses turn it down, and the hold must not go on showing a talk.
  it('shows no talk where a whisper has just begun that is not on the screen yet', async () => {
    const { talk, hold, end } = await pressing({ isWhispering: true });
    expect([talk.isOn, hold.look.value, talk.howItEnded]).toEqual([false, 'over', 'ptt.mayNotTalkNow']);
    end();
  });

  // Both end the talk from outside the button, with the finger still down, so the hold can learn
  // of it just through the model.
  it.each<[string, (talk: TalkPresses) => void]>([
    ["a headset's button", (talk) => talk.toggle('service')],
    ['their own SOS', (talk) => talk.end({ byItself: false })],
  ])('shows that %s has ended the talk', async (_what, endIt) => {
    const { talk, hold, end } = await talking('granted');
    endIt(talk);
    expect([hold.look.value, talk.howItEnded]).toEqual(['over', 'ptt.talkHasEnded']);
    end();
  });
});

// Ada goes on speaking throughout. The request for a touch hides her name, since `fromFloor` asks
// about silence before it asks who speaks.
it('asks for a touch where the browser plays nothing without one', () => {
  session.floor.next({ ...PttFloorControlState.idle, ...ada });
  voicesWaitForATouch.next(true);
  expect(model.floor.value.line).toBe('Tap to hear the channel');
  voicesWaitForATouch.next(false);
  expect(model.floor.value.line).toBe('Ada is speaking...');
});

it('says so when the speaker is hard to hear', () => {
  // The socket id links the floor to the participant below, whose network is the one to tell of.
  session.floor.next({ ...PttFloorControlState.idle, ...ada, holderSocketId: 's-ada' });
  const member = Participant.fromJson({ socket_id: 's-ada', link_quality: 'bad' });
  participants.state.next({ ...participants.state.value, participants: member ? [member] : [] });
  expect(model.speakersLink.value).toBe("Ada's network is very weak");

  // Once they speak themselves, the reading comes from `myLink`, whatever the list says about
  // others.
  session.floor.next({ ...PttFloorControlState.idle, status: 'granted', local: true });
  myLink.next({ ...LinkReading.unknown, quality: 'weak' });
  expect(model.speakersLink.value).toBe('Your network is weak');
  myLink.next(LinkReading.unknown);
});

// A finger that went down on a disabled button stays refused when the button becomes free under
// it. Otherwise a talk would begin at a moment that the person did not choose.
it('calls no floor free while the channel is not back, and has whoever pressed meanwhile press again', () => {
  tuning.state.next(tuned('reconnecting'));
  expect([model.button.value.enabled, model.floor.value.line]).toEqual([false, 'Reconnecting...']);
  const hold = new ButtonHold({ ...model.button.value, ...model.press });
  hold.down(1, 'touch');
  tuning.state.next(tuned('onTheChannel'));
  hold.take({ ...model.button.value, ...model.press });
  expect([model.button.value.enabled, hold.look.value]).toEqual([true, 'refused']);
});

// They are still on the channel by the link, but the stored list has no channels. That is enough
// to disable the button, and `start` does not reach the session either.
it('lets nobody talk on a channel that their list has lost', async () => {
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 2, channels: [] }));
  // The same link again, after the list has been written, so that the model has an occasion to
  // read it.
  tuning.state.next(tuned('onTheChannel'));
  model.start();
  expect([model.button.value.enabled, log]).toEqual([false, []]);
});

it('tells listeners that they are', async () => {
  // Writes the list first and sends the link afterwards. The id in the list matches `room_name`,
  // so these rights are those of the channel they are on.
  const open = async (can_speak: boolean) => {
    const channels = [
      { channel_id: 'harbour', name: 'Harbour', permissions: { can_listen: true, can_speak } },
    ];
    await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
    tuning.state.next(tuned('onTheChannel'));
  };
  // The right to speak is tried first, to show that the later block comes from `can_speak` and not
  // from the list itself.
  await open(true);
  expect(model.button.value.enabled).toBe(true);
  await open(false);
  expect(model.button.value).toMatchObject({
    enabled: false,
    blockedMessage: 'You are a listener on this channel',
  });
  expect(model.floor.value.hint).toBe('Your manager has not given you the talk button here.');
});

// By rank alone, 10,000 against 305 would block the button, and the other row has no rank to
// compare. The reason on the floor goes before the rank in both, so the button is enabled, with no
// warning about cutting in.
it.each<[string, Floor]>([
  ['was there when it began', { holderPriority: null, reasonCode: 'sos_priority_active' }],
  ['has come since', { holderPriority: 10_000, myPriority: 305, reasonCode: 'floor_held_on_join' }],
])('lets whoever %s answer a call for help, and asks nobody to: the service decides', (_who, hers) => {
  // `hers` comes last, so its rank replaces the 305 that `ada` brings.
  session.floor.next({ ...PttFloorControlState.idle, ...ada, status: 'busy', ...hers });
  expect(model.button.value).toMatchObject({ enabled: true, blockedBySpeaker: false, cutInHint: '' });
  expect(model.floor.value).toMatchObject({
    line: 'Ada is speaking...',
    hint: 'Voice is live on this channel.',
  });
});

/**
 * The name serves as the socket id too, so callers with different names count as different people.
 */
const callOf = (name: string) => ({ room: 'harbour', name, socketId: name, latitude: null, longitude: null });

// Two call for help and one of them is cut off. The card tells of that one and asks nobody to
// talk, until Ben's voice is on the floor, which goes before it.
it('says that a caller whose line is dead cannot be heard, and asks nobody to talk', () => {
  onTestFinished(() => void Object.assign(session, { callersCutOff: [] }));
  // A plain list that announces nothing, so it is set before `sosCalls` makes the model look.
  session.callersCutOff = [callOf('Ada')];
  session.sosCalls.next([callOf('Ada'), callOf('Ben')]);
  onTestFinished(() => session.sosCalls.next([]));
  expect(model.floor.value).toMatchObject({
    line: "Ada can't be heard right now.",
    hint: 'Their connection to the channel is lost.',
  });
  session.floor.next({ ...PttFloorControlState.idle, status: 'granted', name: 'Ben' });
  expect(model.floor.value.line).toBe('Ben is speaking...');
});

// Goes through the stages of one call: a free floor, a floor taken by the alert, her voice, a lost
// connection, and presses that the service turns down.
it('names whoever calls for help on a floor that is free, where others may speak', () => {
  session.sosCalls.next([callOf('Ada')]);
  expect([model.floor.value.line, model.button.value.enabled]).toEqual(['Ada needs help', true]);
  // They may have called without cutting in: only the service knows whether they are heard.
  const { idle } = PttFloorControlState;
  // `status` and `holderPriority` come after `ada` and replace hers, which leaves a busy floor
  // without a rank.
  const hers = {
    ...idle,
    ...ada,
    status: 'busy',
    reasonCode: 'sos_priority_active',
    holderPriority: null,
  } as const;
  // With a floor beneath, this one counts as coming from the alert and not from a voice, so the
  // card names the call. The same floor without it, sent next, counts as her speaking.
  session.floor.next({ ...hers, beneath: idle });
  expect(model.floor.value).toMatchObject({ line: 'Ada needs help', isAVoice: false });
  session.floor.next(hers);
  expect(model.floor.value).toMatchObject({ line: 'Ada is speaking...', isAVoice: true });
  // Where the service lets nobody answer.
  expect(model.button.value.blockedMessage).toBe('Ada needs help. Keep the channel clear.');
  // The lost connection takes the message about her away, even though her call is still in the
  // list.
  tuning.state.next(tuned('reconnecting'));
  expect(model.button.value.blockedMessage).toBeNull();
  tuning.state.next(tuned('onTheChannel'));
  // Some refuse a press without a reason, and others name one of their own.
  for (const [ok, says, ownSos] of [
    [{ ok: false }, 'Ada needs help. Keep the channel clear.', 'none'],
    [{ ok: false, error: 'no_session' }, null, 'none'],
    [{ ok: false }, null, 'notHeard'],
  ] as const) {
    // Set before the floor, so that the refusal that follows is judged with it. With a call of
    // their own that was not heard, they are not told to keep the channel clear.
    session.ownSos.next({ kind: ownSos });
    session.floor.next(
      PttFloorControlState.fromPressAck(ok, { name: 'Kim', requestId: '1', room: 'harbour' }),
    );
    expect(model.button.value.blockedMessage).toBe(says);
  }
  session.ownSos.next(OwnSos.none);
  session.floor.next(PttFloorControlState.idle);
  session.sosCalls.next([]);
  expect(model.floor.value.line).toBe('Nobody is speaking.');
});
