// @vitest-environment jsdom

import { afterEach, expect, it, vi } from 'vitest';
import { hardwareKeysChannel } from '../host/channels/hardwareKeysChannel.ts';
import { volumeKeysControlChannel } from '../host/channels/volumeKeysControlChannel.ts';
import { sosKey, talkKey } from '../keys/chosenKeys.ts';
import { defaultShakeSettings } from '../keys/shake/ShakeSettings.ts';
import { ShakeSettingsBus } from '../keys/shake/ShakeSettingsBus.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { HotkeySetting } from './keys/HotkeySetting.ts';
import { resetToDefaults } from './resetToDefaults.ts';
import { SettingsController } from './SettingsController.ts';

afterEach(() => {
  getIt.clear();
  vi.restoreAllMocks();
});

it('gives both keys back to the phone, and puts shaking and reading aloud back', async () => {
  const store = await memoryPrefs();
  const tts = new TtsService(store);
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  getIt.lazySingleton(TtsService, () => tts);
  const intercept = vi.spyOn(volumeKeysControlChannel, 'setInterceptVolumeKeys');
  const remember = vi.spyOn(hardwareKeysChannel, 'rememberHotkeys');
  const settings = new SettingsController(store, () => {});
  const [talk, sos] = [HotkeySetting.talk(settings), HotkeySetting.sos(settings)];
  await Promise.all([talk.setEnabled(true), talk.pick(24), sos.setEnabled(true), sos.pick(25)]);
  await ShakeSettingsBus.updateFromFields({ enabled: false, zG: 3 });
  await tts.settings.setEnabled(false);
  await tts.settings.setTemporaryMute(60_000);
  expect(intercept.mock.lastCall).toMatchObject([{ volumeUp: true, volumeDown: true }]);

  await resetToDefaults(settings);
  expect([talkKey.codeInForce(store), sosKey.codeInForce(store)]).toEqual([null, null]);
  // With none stored, the next start would hand out the first talk key again.
  expect(store.hasKey('hotkey_code')).toBe(true);
  expect(intercept.mock.lastCall).toMatchObject([{ volumeUp: false, volumeDown: false }]);
  expect(remember.mock.lastCall).toMatchObject([{ pttHotkeyCode: -1, sosHotkeyCode: -1 }]);
  expect(ShakeSettingsBus.stream.value).toEqual(defaultShakeSettings);
  expect(tts.settings.isReading('private')).toBe(true);
});
