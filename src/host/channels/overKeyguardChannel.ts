import { hostLink } from '../HostLink.ts';

const name = 'corvane/over_keyguard';

/** Whether the app's window may show over the lock screen. In a browser the wish has no effect. */
export const overKeyguardChannel = {
  async allow(): Promise<void> {
    await hostLink.call(name, 'allow');
  },

  async refuse(): Promise<void> {
    await hostLink.call(name, 'refuse');
  },
};
