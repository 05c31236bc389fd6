import { buildSettings } from '../../network/buildSettings.ts';
import type { InstalledSigner } from './InstalledSigner.ts';

/** Where the app can be downloaded, as the customer's server has it. An empty address is none. */
export interface AppSourcesEntity {
  readonly message: string;
  readonly platform: 'android' | 'ios' | 'unknown';
  /** A store's page. */
  readonly official: string;
  readonly direct: string;
  /** The installed signer, when it is none we know. */
  readonly signerNote: string;
}

export const AppSourcesEntity = {
  /** Keeps the addresses whose download can install over this app. */
  forThisInstall(sources: AppSourcesEntity, signer: InstalledSigner): AppSourcesEntity {
    switch (signer.kind) {
      case 'direct':
        return { ...sources, official: '' };
      case 'play':
        return { ...sources, official: sources.official || buildSettings.storePageUrl, direct: '' };
      case 'unknown':
        return { ...sources, official: '', direct: '', signerNote: signer.shortForm };
      case 'notAndroid':
        return sources;
    }
  },

  hasOfficial: ({ official }: AppSourcesEntity): boolean => official !== '',

  hasDirect: ({ platform, direct }: AppSourcesEntity): boolean => platform === 'android' && direct !== '',

  hasValidSources: (sources: AppSourcesEntity): boolean =>
    AppSourcesEntity.hasOfficial(sources) || AppSourcesEntity.hasDirect(sources),
};
