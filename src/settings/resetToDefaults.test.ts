// @vitest-environment jsdom

import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { SosCountdownStore } from '../channel/sos/SosCountdownStore.ts';
import { hardwareKeysChannel } from '../host/channels/hardwareKeysChannel.ts';
import { volumeKeysControlChannel } from '../host/channels/volumeKeysControlChannel.ts';
import { sosKey, talkKey } from '../keys/chosenKeys.ts';
import { ShakeSettingsBus } from '../keys/shake/ShakeSettingsBus.ts';
import { chatScopes } from '../messages/ChatScope.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { HotkeySetting } from './keys/HotkeySetting.ts';
import { resetToDefaults } from './resetToDefaults.ts';
import { SettingsController } from './SettingsController.ts';
import { type SoundSwitch, soundSwitches } from './soundSwitches.ts';

/**
 * Taking the names from the table means a switch added there is changed and checked here without
 * touching the test.
 */
const sounds = Object.keys(soundSwitches) as SoundSwitch[];

it('puts back every setting to what a first start has, but leaves no key to talk with', async () => {
  // Registered before the spies exist, so they are taken off again even when an expectation below
  // fails.
  onTestFinished(() => void vi.restoreAllMocks());
  const { store } = await AccountInTest.start();
  const tts = new TtsService(store);
  // `resetToDefaults` fetches its `TtsService` through `getIt`. It has to receive this very
  // instance, or it would reset other speech settings than the ones read below.
  getIt.lazySingleton(TtsService, () => tts);
  // Without a mock implementation a spy still lets the call through. It merely records what the
  // host is told.
  const intercept = vi.spyOn(volumeKeysControlChannel, 'setInterceptVolumeKeys');
  const remember = vi.spyOn(hardwareKeysChannel, 'rememberHotkeys');
  const settings = new SettingsController(store);
  const speech = tts.settings;
  const [talk, sos] = [HotkeySetting.talk(settings), HotkeySetting.sos(settings)];
  // A function and not a value, because the same reading is taken at the start, after the changes
  // and after the reset. The talk key is missing on purpose: it does not return to its first state
  // and is checked separately. Names must stay distinct, since a later spread silently overwrites
  // an earlier entry of the same name.
  const all = (): Record<string, unknown> => ({
    ...Object.fromEntries(sounds.map((key) => [key, settings.isSoundOn(key)])),
    ringtone: settings.callRingtone,
    ringback: settings.callRingback,
    output: store.getStringValue('sound_output_device'),
    headset: AudioRouteController.instance.preferConnectedAccessory.value,
    theme: settings.themeMode,
    whispers: settings.receiveWhisper,
    calls: settings.callsWhileOnAChannel,
    sosKey: sosKey.codeInForce(store),
    countdown: SosCountdownStore.chosenSeconds(store),
    ...ShakeSettingsBus.stream.value,
    ...Object.fromEntries(chatScopes.map((scope) => [scope, speech.autoplays(scope)])),
    readsAloud: speech.enabled,
    language: speech.language,
    sender: speech.sayWhoSentIt,
    filter: speech.messageFilter,
    notices: speech.noticesEnabled,
    systems: speech.operatorAlertsEnabled,
    repeats: [speech.repeatCount, speech.repeatIntervalSeconds],
    ducks: speech.duckChannelAudio,
    muted: speech.isTemporarilyMuted,
  });
  const first = all();

  // Each value has to differ from that of a first start. The array is evaluated from top to
  // bottom, so a key setting is enabled before its code is picked, though all of the promises are
  // awaited together.
  await Promise.all([
    ...sounds.map((key) => settings.toggleSound(key, false)),
    settings.setCallRingtone('marimba'),
    settings.setCallRingback('ringback_soft'),
    settings.setSoundToConnectedAccessory(false),
    settings.setThemeMode('light'),
    settings.toggleReceiveWhisper(false),
    settings.toggleCallsWhileOnAChannel(false),
    ...[talk.setEnabled(true), talk.pick(24), sos.setEnabled(true), sos.pick(25)],
    store.setStringValue('sos_timer', '30'),
    store.setStringValue('sound_output_device', 'buds'),
    ShakeSettingsBus.updateFromFields({ enabled: false, simpleMode: false, magG: 3, xG: 3, yG: 3, zG: 3 }),
    ...chatScopes.map((scope) => speech.setAutoplay(scope, true)),
    speech.setEnabled(false),
    store.setStringValue('tts_language', 'fa-IR'),
    speech.setSayWhoSentIt(false),
    speech.setMessageFilter('botsOnly'),
    speech.setNoticesEnabled(false),
    speech.setOperatorAlertsEnabled(false),
    speech.setRepeatCount(3),
    speech.setRepeatIntervalSeconds(20),
    speech.setDuckChannelAudio(true),
    speech.setTemporaryMute(60_000),
  ]);
  const changed = all();
  // `repeats` is a new array at each reading, so `===` would call it changed even when it holds
  // the same two numbers. Comparing the JSON text avoids that.
  const isAsBefore = (name: string) => JSON.stringify(changed[name]) === JSON.stringify(first[name]);
  // Guards the test itself: a setting that was not really changed above is listed here by name.
  // Without it, the comparison after the reset would pass for that setting even if nothing had
  // been reset.
  expect(Object.keys(first).filter(isAsBefore)).toEqual([]);
  expect(intercept.mock.lastCall).toMatchObject([{ volumeUp: true, volumeDown: true }]);

  await resetToDefaults(settings);
  // The whisper and call switches are not part of the promise that `resetToDefaults` returns, so
  // the comparison is repeated until they have arrived too.
  await vi.waitFor(() => expect(all()).toEqual(first));
  expect(talkKey.codeInForce(store)).toBeNull();
  // With none stored, the next start would hand out the first talk key again.
  expect(store.hasKey('hotkey_code')).toBe(true);
  // With 24 and 25 picked, both volume keys were taken from the phone. After the reset the last
  // message has to give both back.
  expect(intercept.mock.lastCall).toMatchObject([{ volumeUp: false, volumeDown: false }]);
  expect(remember.mock.lastCall).toMatchObject([{ pttHotkeyCode: -1, sosHotkeyCode: -1 }]);
});
