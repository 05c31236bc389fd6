import { hostLink, mayBeYes, saidYes } from '../HostLink.ts';

const name = 'corvane/battery_limits';

/** After hours of quiet, a phone wakes only the apps that are exempt from its battery limits. */
export const batteryLimitsChannel = {
  exempt: async (): Promise<boolean> => mayBeYes(await hostLink.call(name, 'exempt')),

  /** True: the phone has put its question. */
  ask: async (): Promise<boolean> => saidYes(await hostLink.call(name, 'ask')),
};
