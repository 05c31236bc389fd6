import { ClientPlatform } from '../../host/ThisAppsPlatformDescriptor.ts';

export const WhoseUpdate = {
  /** Whether news of a version for this platform concerns this app. Without a platform it is for all. */
  worthSaying: (platform: string): boolean =>
    ['', ClientPlatform.customerPlatform].includes(platform.trim().toLowerCase()),
};
