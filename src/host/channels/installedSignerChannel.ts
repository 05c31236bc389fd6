import { hostLink } from '../HostLink.ts';

export const installedSignerChannel = {
  /** The certificates the installed package is signed with, as the host tells them; undefined in a browser. */
  read(): Promise<unknown> {
    return hostLink.call('corvane/installed_signer', 'read');
  },
};
