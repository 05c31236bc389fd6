import { hostLink, saidYes, whatItSaid } from '../HostLink.ts';

const name = 'com.quenlo.corvane/do_not_disturb';

/** The phone's Do Not Disturb, as it bears on one notification channel. A browser knows nothing of it. */
export const doNotDisturbChannel = {
  /** Undefined where there is no answer. */
  state: (channel: string): Promise<unknown> => hostLink.call(name, 'state', { channel }).then(whatItSaid),

  openDoNotDisturb: async (): Promise<boolean> => saidYes(await hostLink.call(name, 'openDoNotDisturb')),

  openChannel: async (channel: string): Promise<boolean> =>
    saidYes(await hostLink.call(name, 'openChannel', { channel })),
};
