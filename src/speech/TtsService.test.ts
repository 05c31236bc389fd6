import { NEVER, type ObservableInput, Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { ServerClock } from '../account/requests/ServerClock.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { AirKind } from '../voice/AirKind.ts';
import type { ChatSpeechMessage } from './chat/ChatSpeechMessage.ts';
import { pass, speechInTest } from './SpeechInTest.fixture.ts';

let store: SharedPrefsStorageService;
/**
 * The helpers look this up when they are called, not when they are defined, so they follow a case
 * that puts another service here over the same store.
 */
let here: ReturnType<typeof speechInTest>;

const system = { origin: 'system', speakRequested: true } as const;
const order = { ...system, topic: 'order' };
/**
 * The mark sends a message to `speakEmergencyAlert`, past the choice of words and the refusals
 * that other chat messages go through. It is heard twice, with 'Emergency alert. ' before the
 * text.
 */
const emergency = { ...system, emergencyAlert: { id: 5, status: 'active', endsAt: null } } as const;
/**
 * The list is that of the account in force, so after a `signIn` this shows the entries of the new
 * account only.
 */
const missed = () => here.tts.notReadAloud.entries.map(({ text, why }) => `${text}: ${why}`);
const signIn = (account: string) => store.setStringValue('active_account_id', account);

/**
 * The text of each is its own key, so `heard` can be compared with the names. The promises end
 * only when the words were said or given up, which takes fake time: start them with `void` and
 * then `pass`, and await only a call that is expected to queue nothing.
 */
const says = {
  normal: () => here.arrives('normal'),
  high: () => here.arrives('high', { priority: 'high' }),
  byHand: () => here.tts.speak('byHand'),
  critical: () => here.arrives('critical', { priority: 'critical' }),
  order: () => here.arrives('order', order),
  emergency: () => here.arrives('emergency', emergency),
  sos: () => here.tts.speakCue('sos', { isSos: true, languageTag: 'en-US' }),
};
type What = keyof typeof says;

beforeEach(async () => {
  // This fakes `Date` as well as the timers, and expiry, mutes and the headset's moment depend on
  // both moving together.
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  store = await memoryPrefs();
  await signIn('amara');
  here = speechInTest(store);
  await here.tts.settings.setAutoplay('team', true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('taking turns', () => {
  // The third value tells whether the second breaks into the first. Being of equal weight is not
  // enough: something asked for by hand interrupts 'high', but 'high' waits for it.
  it.each<[What, What, boolean]>([
    ['normal', 'high', false],
    ['high', 'byHand', true],
    ['byHand', 'high', false],
    ['critical', 'byHand', false],
    ['byHand', 'critical', true],
    ['critical', 'order', true],
    ['order', 'emergency', true],
    ['emergency', 'sos', true],
    ['sos', 'emergency', false],
  ])('while %s is said, %s cuts it off: %s', async (first, second, cuts) => {
    void says[first]();
    // Long enough for the first to have begun, and short enough that it is still being said.
    await pass(500);
    void says[second]();
    await pass(20_000);
    const heard = here.heard.map((text) => text.replace('Emergency alert. ', ''));
    const whole = (what: What) => (what === 'emergency' ? [what, what] : [what]);
    // What was cut begins anew from its start, and the broken reading does not count. For
    // 'emergency' and 'sos' that gives emergency, cut, sos, emergency, emergency: one broken
    // reading and then both whole ones.
    expect(heard).toEqual(
      cuts ? [first, 'cut', ...whole(second), ...whole(first)] : [...whole(first), ...whole(second)],
    );
  });

  // The lists are what is heard while the air is held, and the volumes that the voices are given
  // meanwhile. An SOS cue said during 'sos' turns nothing down; during 'voiceArriving' the voices
  // go to 0.35 and back to 1 twice for three texts.
  it.each<[AirKind, string[], number[]]>([
    ['microphoneOpen', [], []],
    ['sos', ['sos'], []],
    ['voiceArriving', ['sos', 'order', 'critical'], [0.35, 1, 0.35, 1]],
  ])('lets through what %s allows, and the rest after a breath', async (kind, allowed, volumes) => {
    here.air.hold('radio', kind);
    for (const what of ['normal', 'high', 'critical', 'order', 'sos'] as const) void says[what]();
    await pass(10_000);
    here.air.hold('radio', null);
    // Just short of the breath: 599 ms after the air is free nothing more has begun. The rest then
    // follows by rank, not by arrival, so the final order is the same for all three rows although
    // 'normal' was queued first.
    await pass(599);
    expect([here.heard, here.volumes]).toEqual([allowed, volumes]);
    await pass(6000);
    expect(here.heard).toEqual(['sos', 'order', 'critical', 'high', 'normal']);
  });

  it('says the newest of an SOS in place of what waits, of a press what is true now, and later where they are taken', async () => {
    const cue = (words: string, isSos = true, mayWait = false) =>
      void here.tts.speakCue(words, { isSos, mayWait, languageTag: 'en-US' });
    // The first 'raised' is already being said. Each later cue of the SOS removes the one still
    // waiting, so of the other four only the fifth is left, and nothing is cut.
    for (const words of ['raised', 'taken back', 'raised', 'taken back', 'raised']) {
      cue(words);
      await pass(100);
    }
    await pass(5000);
    expect(here.heard).toEqual(['raised', 'raised']);

    here.air.hold('a', 'sos');
    cue('You may not talk now.', false);
    // Longer than the two seconds that a cue without `mayWait` has, so this refusal is gone before
    // the air is free. The next cue may wait and outlasts ten seconds.
    await pass(3000);
    cue('You go back to Harbour.', false, true);
    await pass(10_000);
    here.air.hold('a', null);
    await pass(3000);
    // Taking these out leaves the two 'raised' in place, so the next check from index 2 sees only
    // what came after.
    expect(here.heard.splice(2)).toEqual(['You go back to Harbour.']);
    cue('You may not talk now.', false);
    // The same words have the same key, so this one replaces the first before it has begun, and
    // they are heard once.
    cue('You may not talk now.', false);
    await pass(3000);
    expect(here.heard.slice(2)).toEqual(['You may not talk now.']);
  });

  it('says words that belong to something no longer than that lasts', async () => {
    const asks = (question: ObservableInput<unknown>) =>
      void here.tts.speakCue('Leave?', {
        isSos: false,
        mayWait: true,
        until: question,
        languageTag: 'en-US',
      });
    const [answered, goes] = [new Subject<void>(), new Subject<void>()];
    asks(answered);
    await pass(500);
    // One value is enough, because the service takes the first one and treats it as the end. The
    // cue is withdrawn, not interrupted, so it does not begin anew.
    answered.next();
    await pass(5000);
    expect(here.heard.splice(0)).toEqual(['Leave?', 'cut']);

    here.air.hold('a', 'sos');
    asks(goes);
    // It replaces the waiting cue with the same words, and its own rejection then withdraws it.
    // Nothing is left to say when the air is free, and an error counts as an end just as a value
    // does.
    asks(Promise.reject(new Error('closed')));
    await pass(100);
    here.air.hold('a', null);
    await pass(5000);
    expect(here.heard).toEqual([]);
    asks(NEVER);
    await pass(5000);
    // `goes` never emitted, so it is unobserved only because the service unsubscribes once the cue
    // is settled, even one that was replaced unsaid.
    expect([here.heard, goes.observed]).toEqual([['Leave?'], false]);
  });

  it('answers a press, though the same answer to an earlier one came too late to be said', async () => {
    const refuse = () =>
      void here.tts.speakCue('You may not talk now.', { isSos: false, languageTag: 'en-US' });
    void says.emergency();
    await pass(100);
    // The alert is said twice and outlasts the two seconds of this refusal. Cues go to the queue
    // without the check for what was already said, so the same words may be tried again.
    refuse();
    await pass(4000);
    refuse();
    await pass(5000);
    expect(here.heard.at(-1)).toBe('You may not talk now.');
  });

  it('says over an open microphone only that it is open', async () => {
    void says.sos();
    await pass(100);
    // This is not released, so the SOS that it cuts does not come back within the ten seconds.
    // Only a cue marked `isOverTheMicrophone` gets through.
    here.air.hold('sos-mine', 'microphoneOpen');
    void here.tts.speakCue('speak', { isSos: false, isOverTheMicrophone: true, languageTag: 'en-US' });
    await pass(10_000);
    expect(here.heard).toEqual(['sos', 'cut', 'speak']);
  });

  it('begins nothing when the microphone opens while the sound is being prepared', async () => {
    here = speechInTest(store, { beforeASound: () => new Promise((ready) => setTimeout(ready, 300)) });
    void says.emergency();
    await pass(100);
    // This falls 100 ms into the 300 ms of preparation, so there is no word to break off yet.
    await here.tts.hush();
    expect(here.heard).toEqual([]);
    here.air.hold('floor', 'microphoneOpen');
    await pass(10_000);
    // A 'cut' without a text before it: the engine is stopped although nothing had begun. The
    // voices must come back to 1 as well, or they would stay turned down while nothing is said.
    expect([here.heard, here.volumes]).toEqual([['cut'], [0.35, 1]]);
  });

  it('stops waiting for a voice whose end was never told', async () => {
    here.air.hold('floor', 'voiceArriving');
    void says.normal();
    // The hold is not released here. The wait ends by itself between 150.5 and 150.7 seconds.
    await pass(150_500);
    expect(here.heard).toEqual([]);
    await pass(200);
    expect(here.heard).toEqual(['normal']);
  });

  it('gives up after twelve interruptions, but never on an order', async () => {
    for (const what of ['normal', 'order'] as const) {
      void says[what]();
      for (let time = 0; time < 13; time++) {
        // More than the breath after an interruption, so the text has begun again by the time it
        // is hushed.
        await pass(700);
        await here.tts.hush();
      }
    }
    await pass(2000);
    expect(missed()).toEqual(['normal: could_not_be_said']);
    // Thirteen broken readings and the one that is finally left to end make fourteen.
    expect(here.heard.filter((text) => text === 'order')).toHaveLength(14);
  });

  it.each(['fails', 'hangs'] as const)(
    'tries three times when the engine %s, and writes it down',
    async (how) => {
      here.engine = how;
      void says.normal();
      await pass(100_000);
      expect(here.heard.filter((text) => text === 'normal')).toHaveLength(3);
      expect(missed()).toEqual(['normal: could_not_be_said']);
      // Giving up must also clear what the queue keeps in the store, not only add to the list.
      expect(store.keys().filter((key) => key.startsWith('speech_q_'))).toEqual([]);
    },
  );

  it('lists no message any more that was deleted', async () => {
    here.engine = 'fails';
    for (const id of [19, 9]) void here.arrives(`m${id}`, { id });
    await pass(100_000);
    expect(missed()).toHaveLength(2);
    // The ids 19 and 9 are chosen so that a comparison by the ending of the id would remove both.
    await here.tts.messageWasDeleted(9);
    expect(missed()).toEqual(['m19: could_not_be_said']);
  });

  it('lists no notice any more that was stopped', async () => {
    here.engine = 'fails';
    const news = {
      isSystem: false,
      serverSpeech: '',
      language: null,
      priority: 'normal',
      topic: null,
    } as const;
    const tell = (id: number) =>
      here.tts.speakOperatorNews({ ...news, text: `n${id}`, onceKey: `notice:${id}`, speakRequested: true });
    for (const id of [17, 7]) void tell(id);
    // It opens with notice 8 and also covers 17. Stopping 8 removes it from the list, while the
    // separate entry for 17 stays.
    void here.tts.speakNotification(
      { source: 'channelNotice', text: 'n8, and 1 more' },
      { noticeIds: ['notice-8', 'notice-17'] },
    );
    await pass(100_000);
    expect(missed()).toHaveLength(3);
    for (const id of ['notice-7', 'notice-8']) await here.tts.noticeWasStopped(id);
    expect(missed()).toEqual(['n17: could_not_be_said']);
  });

  it('sounds no alarm anew that it has given up on', async () => {
    here.engine = 'fails';
    void says.emergency();
    await pass(30_000);
    const { length } = here.heard;
    // Giving up notes the key as done, so a second offer is refused at once and can be awaited
    // without moving time.
    expect([await says.emergency(), missed().length]).toEqual([null, 1]);
    await pass(30_000);
    expect(here.heard).toHaveLength(length);
  });

  it('pushes out the oldest ordinary message for the 101st, and lets the rest run out', async () => {
    here.air.hold('call', 'microphoneOpen');
    void says.high();
    for (let number = 1; number <= 100; number++) void here.arrives(`m${number}`);
    await pass();
    // With 'high' there are 101 waiting. The oldest is 'high' itself, yet 'm1' goes, because room
    // is made among the ordinary ones.
    expect(missed()).toEqual(['m1: could_not_be_said']);
    await pass(900_000);
    // Unlike a voice that is arriving, an open microphone is still respected after fifteen
    // minutes, so nothing is heard. Of the hundred that run out the list keeps 30, with 'high' at
    // its head.
    expect([missed().length, missed()[0], here.heard]).toEqual([30, 'high: ran_out_of_time', []]);
  });

  it('says and keeps what others wrote, however much one person writes', async () => {
    here.air.hold('call', 'microphoneOpen');
    void here.arrives('Avalanche on the north face', { senderId: 3 });
    for (let number = 1; number <= 150; number++) void here.arrives(`m${number}`, { senderId: 2 });
    void here.arrives('Go to the hut', { senderId: 3 });
    await pass();
    here.air.hold('call', null);
    await pass(9000);
    // 152 messages for 100 places push out 52, all from the sender with the most, so 'm53' is the
    // first of those left. After three in a row from one person another gets a turn, which brings
    // the last message forward past 'm56'.
    expect(here.heard.slice(0, 5)).toEqual([
      'Avalanche on the north face',
      ...['m53', 'm54', 'm55'],
      'Go to the hut',
    ]);
  });

  it('says only the last thing that was asked for by hand', async () => {
    void here.tts.speak('one');
    await pass(100);
    void here.tts.speak('two');
    void here.tts.speak('three');
    await pass(5000);
    // 'two' is replaced before it begins. 'one' does not come back after the cut, since a new
    // request by hand drops the earlier one.
    expect(here.heard).toEqual(['one', 'cut', 'three']);
  });
});

describe('once only', () => {
  it.each<[string, Partial<ChatSpeechMessage>]>([
    ['a message', { id: 7 }],
    ['a private system message', { ...system, scope: 'private', id: 7 }],
    ['an emergency alert', { ...emergency, id: 7 }],
  ])('reads %s once to each account', async (_what, message) => {
    await here.tts.settings.setAutoplay('private', true);
    const offer = async () => {
      // The answers are collected first and awaited after `pass`, because they do not settle until
      // time has moved. The second call is refused while the first is still queued; the next offer
      // is refused by the mark of what was said.
      const answers = Promise.all([here.arrives('Hello', message), here.arrives('Hello', message)]);
      await pass(10_000);
      return (await answers).filter(Boolean).length;
    };
    expect([await offer(), await offer()]).toEqual([1, 0]);
    await signIn('mei');
    expect(await offer()).toBe(1);
  });

  it('reads notices and news once, whichever way they come', async () => {
    await here.tts.settings.setRepeatCount(2);
    const notice = (...noticeIds: string[]) =>
      here.tts.speakNotification({ source: 'channelNotice', text: 'Gate' }, { noticeIds });
    const news = (onceKey: string) =>
      here.tts.speakOperatorNews({
        ...{ text: 'News', isSystem: false, language: null, priority: 'normal', serverSpeech: '' },
        ...{ onceKey, speakRequested: true, topic: null },
      });
    // The prefix and the spaces must not matter: '12' and 'notice:13' below find these same two
    // notices.
    void notice('notice-12', ' 13 ');
    expect(await notice('12')).toMatchObject({ shouldSpeak: false, reason: 'already_read' });
    expect(await news('notice:13')).toBeNull();
    void news('a, b');
    await pass(8999);
    // The second reading has not begun after 8999 ms, and 'News' does not slip into the gap
    // between the two.
    expect(here.heard).toEqual(['Gate']);
    await pass(5000);
    expect([await news('a, b'), (await notice('13')).reason]).toEqual([null, 'already_read']);
    expect(here.heard).toEqual(['Gate', 'Gate', 'News']);
  });
});

describe('what is wanted', () => {
  it('lets the next account neither hear nor see anything of the one before', async () => {
    void here.arrives('late', { expiresAt: new Date(Date.now() + 10), priority: 'high' });
    here.air.hold('floor', 'microphoneOpen');
    await pass(100);
    here.air.hold('floor', null);
    void says.normal();
    void says.byHand();
    await pass(700);
    expect(missed()).toEqual(['late: ran_out_of_time']);
    // Read before the sign-in, because afterwards the store gives the scope of the next account.
    const amara = CustomerAccountScope.databaseScopeId(store);
    await signIn('mei');
    await here.tts.forget(amara);
    await pass(5000);
    expect([here.heard, missed()]).toEqual([['byHand', 'cut'], []]);
  });

  it('reads what still holds to somebody whose clock is an hour fast', async () => {
    const hour = 3_600_000;
    ServerClock.heard(null, new Date(Date.now() - hour).toUTCString());
    // Half an hour past by the device's clock, but half an hour ahead by the server's, which runs
    // an hour behind it. Expiry has to go by the server's.
    const expiresAt = new Date(Date.now() - hour / 2);
    void here.arrives('emergency', {
      ...{ ...emergency, expiresAt },
      emergencyAlert: { ...emergency.emergencyAlert, endsAt: expiresAt },
    });
    void here.arrives('normal', { expiresAt });
    void here.tts.speakNotification({ source: 'channelNotice', text: 'Gate' }, { expiresAt });
    await pass(20_000);
    // The server's clock is shared and not reset after a test, so the difference is taken back
    // here.
    ServerClock.heard(null, new Date().toUTCString());
    expect(here.heard).toEqual([...Array(2).fill('Emergency alert. emergency'), 'normal', 'Gate']);
  });

  it('waits out a mute, and drops what is switched off, but for what may not be silenced', async () => {
    void says.normal();
    await pass(100);
    await here.tts.settings.setTemporaryMute(60_000);
    await pass(59_000);
    expect(here.heard.splice(0)).toEqual(['normal', 'cut']);
    await pass(1500);
    expect(here.heard.splice(0)).toEqual(['normal']);

    await AppPermissions.store(store, { silence_system_messages: false });
    void here.arrives('locked', system);
    await here.tts.settings.setEnabled(false);
    await pass(5000);
    // The 'cut' ends the reading that began after the mute. A locked system message is still said
    // with reading switched off; only the policy below stops it.
    expect(here.heard.splice(0)).toEqual(['cut', 'locked']);
    expect([await says.high(), missed()]).toEqual([null, []]);
    here.policyAllows = false;
    expect(await here.arrives('locked', system)).toBeNull();
  });

  it('keeps quiet hours, but for cues and the emergencies that the person lets through', async () => {
    here.doNotDisturb = { filter: 2 };
    // Refused before it is queued, so the call can be awaited.
    expect(await says.emergency()).toBeNull();
    here.doNotDisturb = { filter: 2, channelBypassesDnd: true };
    for (const what of ['critical', 'emergency', 'sos'] as const) void says[what]();
    await pass(60_000);
    expect(here.heard.splice(0)).toEqual(['sos', 'Emergency alert. emergency', 'Emergency alert. emergency']);
    here.doNotDisturb = { filter: 1 };
    await pass(15_000);
    // Quiet hours kept it waiting and did not drop it. The queue notices their end by itself,
    // without a call to `lookAgain`.
    expect(here.heard).toEqual(['critical']);
  });

  it.each([
    ['an emergency alert', emergency],
    ['a message', {}],
  ])('does not read %s that was taken back while it waited, nor to its end', async (_what, more) => {
    here.air.hold('floor', 'microphoneOpen');
    void here.arrives('Leave the hall', { ...more, id: 9 });
    await pass();
    // The service is not told. It has to ask again just before it says something that has waited.
    here.deleted.add(9);
    here.air.hold('floor', null);
    await pass(5000);
    expect(here.heard).toEqual([]);

    // Without the alert it is an ordinary message in both rows, so one reading is expected.
    void here.arrives('Fire', { ...more, id: 10, emergencyAlert: null });
    await pass(500);
    here.deleted.add(10);
    await here.tts.lookAgain();
    await pass(5000);
    expect(here.heard).toEqual(['Fire', 'cut']);
  });

  it('reads no notice that was stopped while it waited, nor to its end', async () => {
    const notice = (...noticeIds: string[]) =>
      void here.tts.speakNotification({ source: 'channelNotice', text: noticeIds[0] ?? '' }, { noticeIds });
    notice('notice-7');
    notice('notice-8', 'notice-9');
    notice('notice-10', 'notice-8');
    await pass(500);
    for (const id of ['notice-7', 'notice-8']) void here.tts.noticeWasStopped(id);
    await pass(9000);
    // A notification that opens with a stopped notice is dropped; one that only lists it further
    // on, as the last does with 'notice-8', is still read.
    expect(here.heard).toEqual(['notice-7', 'cut', 'notice-10']);
  });

  it('reads what is private on into no loudspeaker when the headset goes, and begins it anew when that is back', async () => {
    let until: number | null = null;
    here = speechInTest(store, { headsetMissedUntil: () => until });
    for (const scope of ['private', 'team'] as const) await here.tts.settings.setAutoplay(scope, true);
    here.arrives('Gate code 4711', { scope: 'private' });
    void here.tts.speakNotification({ source: 'privateChat', text: 'Are you there?' });
    here.arrives('To all');
    await pass(500);
    // What is private and came before this moment waits, and the rest goes on. The message further
    // down that arrives a second after such a moment is read, though `until` is still set.
    until = Date.now();
    await here.tts.lookAgain();
    await pass(20_000);
    expect(here.heard.splice(0)).toEqual(['Gate code 4711', 'cut', 'To all']);
    until = null;
    await here.tts.lookAgain();
    await pass(5_000);
    expect(here.heard.splice(0)).toEqual(['Gate code 4711', 'Are you there?']);

    until = Date.now();
    await pass(1_000);
    here.arrives('Without a headset', { scope: 'private' });
    await pass(1_000);
    expect(here.heard).toEqual(['Without a headset']);
  });

  it.each([
    ['privateChat', 'private'],
    ['publicChat', 'channel'],
    ['teamChat', 'team'],
    ['branchChat', 'branch'],
  ] as const)('says no %s that waits once its chat is switched off', async (source, scope) => {
    await here.tts.settings.setAutoplay(scope, true);
    here.air.hold('floor', 'voiceArriving');
    void here.tts.speakNotification({ source, text: 'Hello' });
    await pass();
    await here.tts.settings.setAutoplay(scope, false);
    // The notification was queued while its chat was on. It carries the scope that belongs to its
    // source, so switching that scope off reaches it while it waits.
    here.air.hold('floor', null);
    await pass(5000);
    expect(here.heard).toEqual([]);
  });

  it('says why a channel message is only shown', async () => {
    const { settings } = here.tts;
    const why = async () =>
      (await here.tts.speakNotification({ source: 'publicChat', text: 'Hello' })).reason;
    // Earlier conditions are left in place from here on, so each new reason also has to outrank
    // the ones before it.
    expect(await why()).toBe('public_chat_text_only');
    await settings.setMessageFilter('botsOnly');
    expect(await why()).toBe('sender_is_not_a_bot');
    await settings.setTemporaryMute(1000);
    expect(await why()).toBe('temporarily_muted');
    // The clock was a day ahead until now.
    vi.setSystemTime(Date.now() - 86_400_000);
    // Set back by a day, the clock puts the end of a one-second mute a day ahead. Such a mute no
    // longer counts, or speech would stay silent until then.
    expect(await why()).toBe('sender_is_not_a_bot');
    here.policyAllows = false;
    expect(await why()).toBe('text_to_speech_disabled');
    await settings.setEnabled(false);
    expect(await why()).toBe('tts_disabled');
  });
});
