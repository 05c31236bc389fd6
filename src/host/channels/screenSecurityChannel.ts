import { hostLink } from '../HostLink.ts';

export const screenSecurityChannel = {
  /** Keeps the screen out of captures and of the list of recent apps. A browser can't. */
  async setSecure(secure: boolean): Promise<void> {
    await hostLink.call('corvane/screen_security', 'setSecure', { secure });
  },
};
