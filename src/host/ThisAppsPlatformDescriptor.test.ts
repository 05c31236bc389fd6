/*
 * Checks the descriptor before and after the device has been measured. The measured kind is kept
 * for the whole module, so the order of the steps matters.
 */
import { expect, it, vi } from 'vitest';
import packageJson from '../../package.json';
import { appVersion } from './appVersion.ts';
import { ThisAppsPlatformDescriptor } from './ThisAppsPlatformDescriptor.ts';
import { WhatKindOfDevice } from './WhatKindOfDevice.ts';

it('describes this build to the server, by the size the window had first', async () => {
  expect(appVersion).toBe(packageJson.version);
  // Nothing has been measured yet, so the guess is a phone. After `current` has run this would no
  // longer hold.
  expect(ThisAppsPlatformDescriptor.build('android').form_factor).toBe('phone');

  const page = { screen: { width: 1280, height: 800 }, innerWidth: 1280, innerHeight: 800 };
  vi.stubGlobal('window', page);
  await WhatKindOfDevice.current();
  // A shortest side of 300 would make a phone, but the first measure, 800, has already settled the
  // kind.
  page.innerWidth = 300;
  expect(await WhatKindOfDevice.current()).toBe('android_tablet');
  vi.unstubAllGlobals();

  // Only the first two parts between the plus signs are used, so the 'x' is dropped.
  expect(ThisAppsPlatformDescriptor.build('android', '2.0+7+x')).toEqual({
    os_family: 'android',
    os_version: 'android',
    form_factor: 'tablet',
    device_kind: 'android_tablet',
    client_surface: 'web_mobile',
    app_version: '2.0',
    app_build: '7',
    app_channel: 'stable',
    official_client_id: 'corvane.android.official',
    integrity_state: 'present',
  });
  // The tablet remembered from above doesn't matter to `form_factor` here: any platform but
  // Android gives 'desktop'.
  expect(ThisAppsPlatformDescriptor.build('web', '')).toMatchObject({
    os_family: 'web',
    form_factor: 'desktop',
    client_surface: 'web_desktop',
    app_version: '1.0.0',
    app_build: '1',
    integrity_state: 'not_supported',
  });
});
