import { existsSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { CorvaneRinger } from '../../host/channels/CorvaneRinger.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper as sounds } from './AudioPlayerHelper.ts';
import { callRingbackChoices, callRingtoneChoices } from './CallRingtoneChoice.ts';

/** Notes what is played instead of playing it. */
const ear = vi.hoisted(() => ({
  heard: [] as string[],
  rings: new Set<string>(),
  players: 0,
  loadingTakes: 0,
}));

vi.mock('./loadRecording.ts', () => ({
  // Gives back the path in place of a recording, so that the player below can tell the sound's
  // name from it. The delay runs on the faked clock.
  async loadRecording(asset: string) {
    if (ear.loadingTakes) await new Promise((resolve) => setTimeout(resolve, ear.loadingTakes));
    return asset;
  },
}));
vi.mock('./SoundPlayer.ts', () => ({
  tooLate: 2_000,
  SoundPlayer: class {
    private ring = '';
    constructor() {
      ear.players++;
    }
    /**
     * Keeps only the file's name: a path ending in /press.wav is noted as “press”, and with a
     * volume of 0.45 as “press 0.45”. The function it returns stops the sound, and notes that too.
     */
    play(asset: string, volume = 1) {
      const name = asset.replace(/.*\/|\.wav/g, '');
      ear.heard.push(volume === 1 ? name : `${name} ${volume}`);
      return () => ear.heard.push(`no more ${name}`);
    }
    repeat(asset: string) {
      this.ring = asset.replace(/.*\/|\.wav/g, '');
      ear.rings.add(this.ring);
    }
    close() {
      ear.rings.delete(this.ring);
    }
  },
}));

let store: Awaited<ReturnType<typeof memoryPrefs>>;
/**
 * Even with 0 it lets waiting promises go on, which loading a recording needs before anything is
 * played.
 */
const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);

/**
 * Waits first, so that no earlier sound holds these back, and then forgets what was noted
 * meanwhile. The result is taken out of the list, which is left empty for what a test plays next.
 * The functions are called bare, so they must work without `this`.
 */
async function heard(...plays: (() => void)[]): Promise<string[]> {
  // However soon after another sound.
  await pass(1000);
  ear.heard.length = 0;
  for (const play of plays) play();
  await pass();
  return ear.heard.splice(0);
}

// One clock for all: the sounds remember when they were last played.
beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());
beforeEach(async () => {
  store = await memoryPrefs();
  getIt.clear();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
});
// A ring left going, or notices left silenced, would change what the next test hears.
afterEach(() => {
  sounds.stopCallRingtone();
  sounds.stopCallRingback();
  sounds.setNotificationsSilenced(false);
  vi.restoreAllMocks();
});

describe('what the person has switched off', () => {
  it('is silent, and everything is with the one switch for all', async () => {
    const { playPress, playRelease, playHandRaised, playCallEnded } = sounds;
    const plays = [playPress, playRelease, playHandRaised, playCallEnded];
    expect(await heard(...plays)).toEqual(['press', 'release', 'notif 0.45', 'call_ended']);
    await store.setBoolValue('sound_ptt_release', false);
    expect(await heard(...plays)).toEqual(['press', 'notif 0.45', 'call_ended']);
    await store.setBoolValue('sounds', false);
    sounds.playCallRingtone();
    sounds.playCallRingback();
    expect([await heard(...plays), ear.rings.size]).toEqual([[], 0]);
    // With everything switched off the alert is silent too, but the alarm still sounds, with the
    // same recording.
    expect([await heard(sounds.playAlert), await heard(sounds.playAlarm)]).toEqual([[], ['alert']]);
  });

  // The narrower setting follows the general one until it has a value of its own, which then wins
  // even while the general one is off.
  it.each([
    ['sound_message', 'sound_message_team', sounds.playTeamMessage],
    ['sound_channel_change', 'sound_dial_tick', sounds.playDialTick],
    ['sound_notification', 'sound_hand_raised', sounds.playHandRaised],
  ] as const)('is so for %s until %s is moved itself', async (general, own, play) => {
    await store.setBoolValue(general, false);
    expect(await heard(play)).toEqual([]);
    await store.setBoolValue(own, true);
    expect(await heard(play)).toHaveLength(1);
  });

  it('is a notice to everyone with the alerts, not with the messages of a channel', async () => {
    await store.setBoolValue('sound_message_channel', false);
    expect(await heard(sounds.playBroadcast)).toEqual(['message']);
    await store.setBoolValue('sound_notification', false);
    expect(await heard(sounds.playBroadcast)).toEqual([]);
  });
});

it('keeps notices quiet while the person wants none, and nothing else', async () => {
  sounds.setNotificationsSilenced(true);
  const { playNotif, playChannelMessage, playChannelPresence, playAlert, playPress } = sounds;
  expect(await heard(playNotif, playChannelMessage, playChannelPresence, playAlert, playPress)).toEqual([
    'alert',
    'press',
  ]);
});

// The last two numbers are milliseconds after the first play: a second press sound is swallowed
// after 100 and heard after 200. The limit itself lies somewhere between.
it.each([
  ['press', sounds.playPress, 100, 200],
  ['alert', sounds.playAlert, 300, 600],
  ['dial_tick 0.5', sounds.playDialTick, 20, 30],
])('plays %s only so often', async (name, play, tooSoon, again) => {
  // `heard` has emptied the list, so what stands in `ear.heard` at the end is the second play
  // alone.
  const twice = async (after: number) => {
    const first = await heard(play);
    await pass(after);
    play();
    await pass();
    return [...first, ...ear.heard];
  };
  expect(await twice(tooSoon)).toEqual([name]);
  expect(await twice(again)).toEqual([name, name]);
});

it('opens a new way to the ear when the voices take another, and only then', async () => {
  // Played before counting, so that a player opened for the first sound isn't taken for one opened
  // by the change.
  await heard(sounds.playPress);
  const before = ear.players;
  sounds.setInVoiceSession(true);
  sounds.setInVoiceSession(true);
  expect([ear.players - before, sounds.isInVoiceSession]).toEqual([1, true]);
  expect(await heard(sounds.playPress)).toEqual(['press']);
  sounds.hushPttCues();
  expect(ear.heard).toContain('no more press');
});

it('forgets a sound whose recording comes when it no longer tells anything', async () => {
  // Longer than the 2 seconds of `tooLate`, so the recording arrives when the sound is no longer
  // wanted. The 3 seconds that pass below let the loading end, and still nothing is heard.
  ear.loadingTakes = 3_000;
  await heard(sounds.playPress);
  ear.loadingTakes = 0;
  await pass(3_000);
  expect(ear.heard).toEqual([]);
});

it('has a recording for every choice', () => {
  const assets = [...callRingtoneChoices, ...callRingbackChoices].map(({ asset }) => asset);
  expect(assets.filter((asset) => !existsSync(new URL(`../${asset}`, import.meta.url)))).toEqual([]);
});

describe('somebody calls', () => {
  it('rings the phone with the chosen ringtone', async () => {
    // Says that the phone is ringing, so the page must not ring as well.
    const ring = vi.spyOn(CorvaneRinger, 'ring').mockResolvedValue(true);
    await store.setStringValue('call_ringtone', ' marimba ');
    sounds.playCallRingtone();
    sounds.playCallRingtone('unheard of');
    await pass();
    // The stored choice is used when none is given, with the spaces around it cut off. An id that
    // no ringtone has falls back to the two notes.
    expect(ring.mock.calls).toEqual([['corvane_ring_marimba'], ['corvane_ring_two_note']]);
    expect(ear.rings.size).toBe(0);
  });

  it('rings in the page where there is no phone, a minute at most', async () => {
    sounds.playCallRingtone('soft');
    // Stopped before the recording has been loaded, so the ring must not begin afterwards either.
    sounds.stopCallRingtone();
    await pass();
    expect(ear.rings.size).toBe(0);
    sounds.playCallRingtone('soft');
    await pass(59_000);
    expect([...ear.rings]).toEqual(['soft_chime']);
    await pass(1_000);
    expect(ear.rings.size).toBe(0);
  });

  it('lets nobody who tries a ringtone cut a later one short', async () => {
    // The second preview begins 1.5 seconds after the first and is looked at 3 seconds after it. A
    // timer left over from the first must not end it, nor may one from the second end the real
    // call.
    sounds.previewCallRingtone('soft');
    await pass(1_500);
    sounds.previewCallRingtone('marimba');
    await pass(1_500);
    expect([...ear.rings]).toEqual(['marimba']);
    sounds.playCallRingtone('urgent');
    await pass(1_500);
    expect([...ear.rings]).toEqual(['urgent_alert']);

    // The call is still ringing at this point. With incoming calls switched off, the preview
    // starts nothing and leaves nothing ringing.
    await store.setBoolValue('sound_incoming_call', false);
    sounds.previewCallRingtone('soft');
    await pass();
    expect(ear.rings.size).toBe(0);
  });
});

// The real ringback begins one second into the preview and replaces it. Five seconds later it
// still rings, so the end of the preview has not stopped it; the sound of being connected does.
it('lets a caller hear it ring until somebody answers', async () => {
  sounds.previewCallRingback('radio');
  await pass(1_000);
  sounds.playCallRingback();
  await pass(5_000);
  expect([...ear.rings]).toEqual(['ringback_classic']);
  expect(await heard(sounds.playCallConnected)).toEqual(['two_note']);
  expect(ear.rings.size).toBe(0);
});
