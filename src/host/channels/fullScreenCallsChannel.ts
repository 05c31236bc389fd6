import { hostLink } from '../HostLink.ts';

const name = 'corvane/full_screen_calls';

/** Whether a call may light up a locked phone. */
export const fullScreenCallsChannel = {
  allowed: async (): Promise<boolean> => (await hostLink.call(name, 'allowed')) === true,

  /** True: the phone's setting was opened. */
  ask: async (): Promise<boolean> => (await hostLink.call(name, 'ask')) === true,
};
