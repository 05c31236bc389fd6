import { ClientPlatform } from '../../host/ThisAppsPlatformDescriptor.ts';
import { WhichBuildIsThis } from './WhichBuildIsThis.ts';

export const WhoseUpdate = {
  /** Whether news of a version concerns this app, which may be it already. Without a platform it is for all. */
  worthSaying: ({ platform, version }: { platform: string; version: string }): boolean =>
    ['', ClientPlatform.customerPlatform].includes(platform.trim().toLowerCase()) &&
    !WhichBuildIsThis.alreadyHere(version),
};
