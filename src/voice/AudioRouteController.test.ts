/*
 * Checks AudioRouteController against a simulated phone, a store in memory and a fake clock. A
 * test sets what is connected or how the phone behaves, calls the controller or lets seconds pass,
 * and then compares three views: what the phone was told, where its sound is, and what the sheet
 * would tick. Phone, store and controller are shared variables, made anew before each test. Tests
 * that call restart swap only the controller, so what the new one still knows must come from the
 * store or the phone.
 */
import { distinctUntilChanged, map } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SoundDevices } from '../host/SoundDevices.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { noAudioRouteHooks } from './noAudioRouteHooks.fixture.ts';
import '../ui/texts/homeTexts.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { builtIn } from './AudioOutputOption.ts';
import { AudioRouteController } from './AudioRouteController.ts';
import { Headsets } from './Headsets.ts';
import { earphones, headset, PhoneInTest } from './PhoneInTest.fixture.ts';

let phone: PhoneInTest;
let store: Awaited<ReturnType<typeof memoryPrefs>>;
let sound: AudioRouteController;

/**
 * The end of the address tells headsets of one name apart: headsetIdOf takes the last two pairs in
 * capitals, which gives 'Rider (A1:B2)', the id used throughout these tests.
 */
const rider = headset('Rider', 'f0:00:00:00:a1:b2');
/**
 * The async variant also lets promises settle between timers, which the controller's look-ups need
 * in order to get anywhere under a fake clock.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
/**
 * Reading empties the list, so each expectation sees only what was said since the last reading. A
 * bare call throws away what the preparation caused.
 */
const told = () => phone.told.splice(0);
const passed = { ok: true, why: 'seen', seen: 3, asked: 3, at: new Date(0) } as const;

/**
 * Stands for a new start of the app. Hooks given by a test win over the default ones, because they
 * are spread last.
 */
function restart(hooks = {}): void {
  sound = new AudioRouteController(phone.channel);
  sound.start(store, { ...noAudioRouteHooks, ...hooks });
}

/** Picks what the sheet offers under this name. */
async function choose(label: string): Promise<void> {
  const option = (await sound.availableOutputs()).find((one) => one.label === label);
  // Without this, a misspelt or missing output would let a test go on as if something had been
  // chosen.
  if (!option) throw new Error(`${label} is not offered.`);
  await sound.choose(option);
}

/**
 * Gives a list rather than one label, so that a comparison with a single name also fails when two
 * outputs are ticked at once.
 */
const ticked = async () =>
  (await sound.availableOutputs()).filter((option) => sound.isInUse(option)).map(({ label }) => label);

beforeEach(async () => {
  // Comes first, so that the controller's timers and times are taken from the fake clock.
  vi.useFakeTimers();
  phone = new PhoneInTest();
  store = await memoryPrefs();
  restart();
});
afterEach(async () => {
  // Leaving comes before the real clock returns, since the controller's timers belong to the fake
  // one.
  await sound.leaveChannelAudio();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('with a Bluetooth headset, a channel', () => {
  beforeEach(() => {
    phone.connected = [rider];
  });

  it('is heard like music, while the phone itself listens', async () => {
    await sound.resetToChannelDefault();
    // No route is set at all here: the sound reaches the headset by the music mode alone.
    expect(told()).toEqual(['music mode']);
    expect([sound.route, sound.listensOverMedia, sound.headsetMicInUse]).toEqual(['bluetooth', true, false]);
    expect(SoundDevices.instance.microphoneId).toBe('builtin microphone');
    expect(await ticked()).toEqual(['Rider']);
    await pass(4);
    expect(told()).toEqual(['watchdog']);

    // After a lost connection, the microphone is still the right one.
    const { routeGeneration } = sound;
    await sound.resetToChannelDefault();
    // An unchanged generation means that whoever holds the microphone needn't fetch another one.
    expect(sound.routeGeneration).toBe(routeGeneration);
  });

  it('takes the headset’s own microphone once that was checked', async () => {
    const routeDecided = vi.fn();
    restart({ routeDecided });
    await sound.resetToChannelDefault();
    // The wish alone changes nothing yet: the sound stays over media until a passed check is
    // stored under this very headset's id. The three reasons expected below are those of the
    // channel's start, the wish and the check.
    await sound.setHeadsetMicForBluetooth(true);
    expect(sound.listensOverMedia).toBe(true);
    expect(await sound.connectedBluetoothHeadset()).toBe('Rider (A1:B2)');
    await sound.rememberHeadsetMicCheck('Rider (A1:B2)', passed);
    expect([sound.listensOverMedia, sound.headsetMicInUse, phone.at]).toEqual([false, true, 'bluetooth']);
    expect(sound.headsetMicCheckFor('Rider (A1:B2)')).toEqual(passed);
    expect(routeDecided.mock.calls.map(([{ reason }]) => reason)).toEqual([
      'over_media',
      'headset_mic_not_checked',
      'headset_mic_checked',
    ]);
  });

  it('goes where the person wants it, until something else is connected', async () => {
    await sound.resetToChannelDefault();
    told();
    await choose('Rider');
    // The sound is with the headset already, so choosing it must not disturb the phone.
    expect(told()).toEqual([]);
    await choose('Loudspeaker');
    expect([sound.listensOverMedia, phone.at, await ticked()]).toEqual([false, 'speaker', ['Loudspeaker']]);
    await pass(10);
    expect(phone.at).toBe('speaker');
    // The new device ends the choice of the loudspeaker, yet the sound goes to the Bluetooth
    // headset and not to the earphones that have just come.
    phone.connected = [rider, earphones];
    await pass(4);
    expect([sound.listensOverMedia, await ticked()]).toEqual([true, ['Rider']]);
  });

  // The route is noted at the moment of each report. The absence is told while the route is still
  // 'bluetooth', and the return only once it is 'bluetooth' again. The id '22' causes no report,
  // because headsets are known by name and address here.
  it('tells that the headset has gone until the sound goes there again, and not that another came or that it has another number', async () => {
    const isAway: [boolean, string][] = [];
    const isOneAway = sound.headsets.pipe(map((now) => Headsets.missedUntil(now) !== null));
    isOneAway.pipe(distinctUntilChanged()).subscribe((is) => isAway.push([is, sound.route]));
    await sound.resetToChannelDefault();
    phone.connected = [{ ...rider, id: '22' }, earphones];
    await pass(4);
    expect(isAway.splice(0)).toEqual([[false, 'earpiece']]);
    phone.connected = [earphones];
    await pass(8);
    expect(isAway.splice(0)).toEqual([[true, 'bluetooth']]);
    phone.connected = [rider, earphones];
    await pass(8);
    expect(isAway).toEqual([[false, 'bluetooth']]);
  });

  it('lets them hear again by a spare headset, but by no watch that was there already, and needs no car that was left before', async () => {
    const [watch, spare] = [headset('Watch'), headset('Spare')];
    let before = sound.headsets.value;
    const canHearWith = async (...connected: (typeof rider)[]) => {
      phone.connected = connected;
      await pass(8);
      return Headsets.canHearAgain(before, sound.headsets.value);
    };
    phone.connected = [headset('Car'), rider, watch];
    await sound.resetToChannelDefault();
    await canHearWith(rider, watch);
    // The snapshot is taken again after the car has gone, so the later comparisons start from the
    // rider's headset and the watch.
    before = sound.headsets.value;
    // The elements are awaited from left to right, so the spare headset joins a watch that was
    // seen alone before. The watch was in the snapshot and proves nothing; the spare one is new
    // and does.
    expect([await canHearWith(watch), await canHearWith(watch, spare)]).toEqual([false, true]);
    expect([await canHearWith(), await canHearWith(watch)]).toEqual([false, false]);
    expect(await canHearWith(watch, rider)).toBe(true);
  });

  it('takes no car for the headset that went, however often the car comes and goes', async () => {
    await sound.resetToChannelDefault();
    const wentAt = Date.now() + 4_000;
    const missedFor: number[] = [];
    for (const connected of [[], [headset('Car')], [], [headset('Car')]]) {
      phone.connected = connected;
      await pass(64);
      // A round lasts 64 seconds and the headset counts as gone 4 seconds into the first. After
      // round one that makes 64 − 4 = 60 seconds, after round three 3 × 64 − 4 = 188. While the
      // car is connected, the end falls back to the 60 seconds before it first came.
      missedFor.push((Headsets.missedUntil(sound.headsets.value) ?? 0) - wentAt);
    }
    // What came while the car was there may be read in it, and nothing from before.
    expect(missedFor).toEqual([60_000, 60_000, 188_000, 60_000]);
    phone.connected = [rider];
    await pass(8);
    expect(sound.headsets.value.get('Rider (A1:B2)')).toBeNull();
  });

  // The first restart comes without leaving, as when the app is ended in the middle of a channel,
  // and the choice is found in the store. Leaving removes it, so the second restart goes back to
  // the headset.
  it('keeps what the person chose over a restart of the app, but not over leaving', async () => {
    await sound.resetToChannelDefault();
    await choose('Phone earpiece');
    restart();
    await sound.resetToChannelDefault();
    expect([sound.route, phone.at]).toEqual(['earpiece', 'earpiece']);
    await sound.leaveChannelAudio();
    restart();
    await sound.resetToChannelDefault();
    expect(sound.listensOverMedia).toBe(true);
  });

  it('keeps the choice and the headset while the phone is late to tell of them', async () => {
    await sound.resetToChannelDefault();
    await choose('Phone earpiece');
    restart();
    // Null means that the list isn't known yet, unlike an empty one, which would say that nothing
    // is connected. It must not cost the person's choice.
    const list = vi.spyOn(phone.channel, 'listAudioRoutes').mockResolvedValue(null);
    await sound.resetToChannelDefault();
    expect(phone.at).toBe('earpiece');
    list.mockRestore();
    await pass(4);
    list.mockResolvedValueOnce(null);
    await pass(8);
    expect([phone.at, Headsets.missedUntil(sound.headsets.value)]).toEqual(['earpiece', null]);
  });

  it('leaves the headset alone when the person wants that', async () => {
    // Stored before the restart, so the new controller finds the setting when it starts.
    await store.setBoolValue('sound_to_connected_device', false);
    restart();
    await sound.resetToChannelDefault();
    expect([sound.route, phone.at]).toEqual(['speaker', 'speaker']);
  });
});

describe('a call', () => {
  it.each([
    ['the earpiece', [], 'earpiece'],
    ['a headset, as a call', [rider], 'bluetooth'],
    ['earphones', [earphones], 'wired'],
  ])('goes to %s', async (_what, connected, route) => {
    phone.connected = connected;
    const holdSpeech = vi.fn();
    restart({ holdSpeech });
    await sound.resetToCallDefault();
    expect([sound.route, phone.at, sound.listensOverMedia]).toEqual([route, route, false]);
    await sound.endVoiceCommunication();
    // What is held under a key is freed by null under the same key. A missing second call would
    // leave announcements waiting after the call.
    expect(holdSpeech.mock.calls).toEqual([
      ['call', 'microphoneOpen'],
      ['call', null],
    ]);
  });

  it.each([
    ['the headset', [rider], 'Rider'],
    ['earphones, whatever the phone says of those,', [{ ...earphones, forCalls: false }], 'Earphones'],
    ['the earpiece', [], 'Phone earpiece'],
  ])(
    'goes to %s beside a loudspeaker for music, also when the phone has moved it to its own',
    async (_what, beside, label) => {
      // forCalls becomes available in the option, and false marks a device for music only.
      // Earphones are the exception in the second row: they get the call in spite of it.
      phone.connected = [{ ...headset('Boombox'), forCalls: false }, ...beside];
      await sound.resetToCallDefault();
      expect(await ticked()).toEqual([label]);
      phone.at = 'speaker';
      await pass(8);
      expect(await ticked()).toEqual([label]);
      await choose('Boombox');
      await pass(8);
      expect(await ticked()).toEqual([label]);
    },
  );

  // The choice falls between beginning the communication and the call's default, and must outlast
  // both that and reapply. Both headsets have the route 'bluetooth', so the phone has to be told
  // the device as well.
  it('stays on the one of two headsets that the person chose, and where they chose it before the answer', async () => {
    phone.connected = [rider, headset('Buds')];
    await sound.beginVoiceCommunication();
    await choose('Buds');
    await sound.resetToCallDefault();
    await sound.reapply();
    expect(await ticked()).toEqual(['Buds']);
    expect(told().at(-1)).toBe('bluetooth Buds');
  });

  // The restart comes without leaving, which would keep a channel's choice. A choice made in a
  // call must not be kept that way, or the channel would start on the earpiece.
  it('has no say in where the next channel is heard', async () => {
    await sound.resetToCallDefault();
    await choose('Phone earpiece');
    restart();
    await sound.resetToChannelDefault();
    expect(phone.at).toBe('speaker');
  });

  it('has none either with what was chosen before the answer', async () => {
    await choose('Phone earpiece');
    await sound.resetToCallDefault();
    await sound.endVoiceCommunication();
    await sound.resetToChannelDefault();
    expect(phone.at).toBe('speaker');
  });
});

it('brings the sound back when the phone has moved it', async () => {
  await sound.resetToChannelDefault();
  phone.at = 'earpiece';
  await pass(4);
  expect(phone.at).toBe('speaker');

  phone.connected = [earphones];
  await pass(4);
  expect([phone.at, sound.route]).toEqual(['wired', 'wired']);

  // Right after the start, a headset is worth a quicker look.
  await sound.resetToChannelDefault();
  phone.at = 'earpiece';
  // Shorter than the 4 seconds given above, so this passes only with an early look soon after the
  // start.
  await pass(0.7);
  expect(phone.at).toBe('wired');
});

it('has the sound back at once when a microphone has moved it, and the microphone stays', async () => {
  await sound.resetToChannelDefault();
  const { routeGeneration } = sound;
  phone.at = 'wired';
  // No time passes before the expectation: the sound has to be back through this call itself and
  // not through a later look. The generation stays, so the microphone that was just opened isn't
  // fetched anew.
  await sound.takeTheAudioFromWebRtc();
  expect([phone.at, sound.routeGeneration]).toEqual(['speaker', routeGeneration]);

  phone.connected = [rider];
  await pass(4);
  told();
  await sound.takeTheAudioFromWebRtc();
  // Over media there is no route to set again, so nothing but the watchdog is heard of.
  expect(told()).toEqual(['watchdog']);
});

it('asks a headset that refuses less and less often, until something else is connected', async () => {
  phone.connected = [earphones];
  phone.refuses = 'wired';
  await sound.resetToChannelDefault();
  expect(await ticked()).toEqual(['Phone earpiece']);
  await pass(60);
  told();
  // From the fifth refusal in a row, AppliedRoute waits at least 30 seconds between tries, so 56
  // seconds have room for two at most. The second pair of earphones then changes the signature of
  // the devices, which sets the refusals to 0 and the wait with them.
  await pass(56);
  expect(told()).toEqual(['wired Earphones', 'wired Earphones']);
  phone.connected = [earphones, { ...earphones, id: 'Others' }];
  await pass(4);
  expect(told()).toEqual(['wired Earphones']);
});

it('asks a headset that has refused again in time, also when the clock is set back', async () => {
  phone.connected = [earphones];
  phone.refuses = 'wired';
  await sound.resetToChannelDefault();
  await pass(60);
  // An hour back: the time of the last refusal now lies ahead of the clock. A plain difference
  // would be negative for most of that hour, and the headset would not be asked all that while.
  vi.setSystemTime(Date.now() - 3_600_000);
  told();
  await pass(56);
  expect(told()).toContain('wired Earphones');
});

describe('a headset that has refused', () => {
  beforeEach(async () => {
    phone.connected = [earphones];
    phone.refuses = 'wired';
    await sound.resetToChannelDefault();
    await pass(60);
  });

  // No time passes between leaving and the next channel, so the long wait earned by earlier
  // refusals must not carry over.
  it('is asked at once for the next channel', async () => {
    await sound.leaveChannelAudio();
    phone.refuses = null;
    await sound.resetToChannelDefault();
    expect([phone.at, await ticked()]).toEqual(['wired', ['Earphones']]);
  });

  it('is ticked when it takes the sound after all, with its microphone', async () => {
    const { routeGeneration } = sound;
    // The phone moves the sound by itself while it would still refuse a request. The microphone
    // changes from the phone's own to that of the earphones, so the generation has to rise.
    phone.at = 'wired';
    await pass(4);
    expect([sound.route, await ticked()]).toEqual(['wired', ['Earphones']]);
    expect(sound.routeGeneration).toBeGreaterThan(routeGeneration);
  });
});

it('does not tick a headset that refused while another one keeps the sound', async () => {
  phone.connected = [rider, headset('Buds')];
  await sound.resetToCallDefault();
  // Refusing starts only after the first headset has the sound. Both share the route 'bluetooth',
  // so the phone's answer can't tell them apart; AppliedRoute then keeps the device id from before
  // the request.
  phone.refuses = 'bluetooth';
  await choose('Buds');
  await pass(4);
  expect(await ticked()).toEqual(['Rider']);
});

it('says when the microphone may be another one', async () => {
  await sound.resetToCallDefault();
  const moves = async (label: string) => {
    const before = sound.routeGeneration;
    await choose(label);
    return sound.routeGeneration > before;
  };
  phone.connected = [earphones, rider];
  const labels = ['Loudspeaker', 'Phone earpiece', 'Earphones', 'Rider', 'Loudspeaker'];
  const moved: boolean[] = [];
  for (const label of labels) moved.push(await moves(label));
  // Loudspeaker and earpiece share the phone's microphone, so the first two moves change nothing.
  // Then it goes from the phone to the earphones, on to the headset, and back to the phone: three
  // changes.
  expect(moved).toEqual([false, false, true, true, true]);
});

it.each(['listAudioRoutes', 'beginVoiceCommunication', 'listenOverMedia'] as const)(
  'leaves the phone as it was, however late it answers (%s)',
  async (method) => {
    let answer = () => {};
    const late = new Promise<void>((resolve) => (answer = resolve));
    // With a headset the channel would be heard over media and not begin a voice communication, so
    // that row needs an empty list.
    phone.connected = method === 'beginVoiceCommunication' ? [] : [rider];
    SoundDevices.instance.microphoneId = 'headset microphone';
    const setConversationHeld = vi.spyOn(AudioPlayerHelper, 'setConversationHeld');
    // Only the first call is held back; later ones get the ordinary answer.
    vi.spyOn(phone.channel, method).mockImplementationOnce(async () => {
      await late;
      return phone.connected;
    });
    const joining = sound.resetToChannelDefault();
    await pass(1);
    // Leaving happens while the answer is still outstanding. When it comes, the joining must
    // notice that it is out of date, and neither touch the phone nor replace the microphone that
    // was set before.
    await sound.leaveChannelAudio();
    answer();
    await joining;
    await pass(30);
    expect(told()).toEqual(['normal mode']);
    expect(setConversationHeld).toHaveBeenLastCalledWith(false);
    expect([sound.route, sound.listensOverMedia]).toEqual(['earpiece', false]);
    expect(SoundDevices.instance.microphoneId).toBe('headset microphone');
  },
);

it.each([
  ['set again', () => sound.reapply()],
  ['chosen', () => sound.choose(builtIn('speaker'))],
])('leads no sound that was being %s when the channel was left', async (_what, begin) => {
  await sound.resetToChannelDefault();
  told();
  // begin is called first and runs up to its first wait before leaving starts, so the two really
  // overlap. Afterwards neither a route nor a stored choice may be left behind.
  await Promise.all([begin(), sound.leaveChannelAudio()]);
  expect([told(), sound.route]).toEqual([['normal mode'], 'earpiece']);
  expect(store.hasKey('audio_route_person_chose')).toBe(false);
});

it('makes room for the app’s own sounds in the music', async () => {
  const hushSpeech = vi.fn(async () => {});
  phone.connected = [rider];
  phone.willRestart = true;
  restart({ hushSpeech });
  // Added before the one that is watched below, so 'hushed' and 'heard' also show that a husher
  // that throws doesn't keep the others from being called.
  sound.voiceHushers.add(() => {
    throw new Error('gone');
  });
  sound.voiceHushers.add((hush) => phone.told.push(hush ? 'hushed' : 'heard'));
  await sound.beforeASoundOverMedia();
  await sound.resetToChannelDefault();
  told();

  await sound.beforeASoundOverMedia();
  await pass(4);
  told();
  await sound.beforeASoundOverMedia();
  // The order matters: voices are silent before the music starts afresh and are heard again only
  // after it, so no words fall into the gap.
  expect(told()).toEqual(['hushed', 'fresh music', 'heard']);
  expect(hushSpeech).toHaveBeenCalledOnce();
  await pass(5);
  told();
  await sound.beforeASoundOverMedia();
  expect(told()).toEqual(['fresh music']);
});

// The columns are the headsets connected, whether the link is ready (null when that can't be
// told), the seconds to let pass, and the answer. In the last row the link never gets ready, and
// the waiting has to end with false within 3.1 seconds.
it.each([
  ['at once where there is none', [], false, 0, true],
  ['as soon as it is ready', [rider], true, 0, true],
  ['when nobody knows', [rider], null, 0, true],
  ['not for ever', [rider], false, 3.1, false],
])('waits for a headset to hear: %s', async (_what, connected, linkUp, seconds, answer) => {
  Object.assign(phone, { connected, linkUp });
  await sound.resetToCallDefault();
  const answered = vi.fn();
  // Not awaited, because the clock moves only in pass and the last row would hang. With 0 seconds,
  // pass merely lets promises settle, so those rows demand an answer without any waiting.
  void sound.untilTheHeadsetCanHear().then(answered);
  await pass(seconds);
  expect(answered).toHaveBeenCalledExactlyOnceWith(answer);
});
