import { hostLink, mayBeYes, saidYes } from '../HostLink.ts';

const name = 'corvane/full_screen_calls';

/** Whether a call may light up a locked phone. */
export const fullScreenCallsChannel = {
  allowed: async (): Promise<boolean> => mayBeYes(await hostLink.call(name, 'allowed')),

  /** True: the phone's setting was opened. */
  ask: async (): Promise<boolean> => saidYes(await hostLink.call(name, 'ask')),
};
