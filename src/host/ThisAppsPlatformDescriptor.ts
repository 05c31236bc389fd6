import { appVersion } from './appVersion.ts';
import { inAndroidHost } from './inAndroidHost.ts';
import { WhatKindOfDevice } from './WhatKindOfDevice.ts';

/** The classes of client that this app can be, by the customer server's words. */
type CustomerClientPlatform = 'android' | 'web';

/** What kind of client is calling, as it travels to the customer server. */
export interface CustomerClientPlatformDescriptorModel {
  os_family: string;
  os_version: string;
  form_factor: string;
  /** Left out where it is not known. */
  device_kind?: string;
  client_surface: string;
  app_version: string;
  app_build: string;
  app_channel: string;
  official_client_id: string;
  integrity_state: string;
}

const legacyPlatform: CustomerClientPlatform = inAndroidHost ? 'android' : 'web';

export const ThisAppsPlatformDescriptor = {
  legacyPlatform,

  build(
    platform: CustomerClientPlatform = legacyPlatform,
    version: string = appVersion,
  ): CustomerClientPlatformDescriptorModel {
    const onPhone = platform === 'android';
    const deviceKind = WhatKindOfDevice.guessedNow();
    const [name, build] = version.split('+');
    return {
      os_family: platform,
      os_version: platform,
      form_factor: onPhone ? (deviceKind === 'android_tablet' ? 'tablet' : 'phone') : 'desktop',
      device_kind: deviceKind,
      client_surface: onPhone ? 'web_mobile' : 'web_desktop',
      app_version: name?.trim() || '1.0.0',
      app_build: build?.trim() || '1',
      app_channel: 'stable',
      official_client_id: `corvane.${platform}.official`,
      integrity_state: onPhone ? 'present' : 'not_supported',
    };
  },
};

export const ClientPlatform = {
  customerPlatform: legacyPlatform,
};
