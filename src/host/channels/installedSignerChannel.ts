import { type HostAnswer, hostLink } from '../HostLink.ts';

export const installedSignerChannel = {
  /** The certificates the installed package is signed with, as the host tells them. */
  read(): Promise<HostAnswer> {
    return hostLink.call('corvane/installed_signer', 'read');
  },
};
