import { hostLink, saidYes, whatItSaid } from '../HostLink.ts';
import { readBool } from '../readers.ts';

/** As the phone words it. `denied` can still be asked for, `permanentlyDenied` only be changed in the settings. */
const statuses = ['granted', 'limited', 'provisional', 'denied', 'permanentlyDenied', 'restricted'] as const;

export type PermissionStatus = (typeof statuses)[number];

const channel = 'corvane/permissions';
/** Whoever asks has nothing else to go by: a channel is not kept alive, and nobody is heard, without the permission. */
const statusTakes = 15_000;
/** A person reads before they answer. */
const answerTakes = 600_000;

/** What the phone lets the app use. A browser answers by itself, so here it gives undefined. */
export const permissionsChannel = {
  status: async (permission: string): Promise<PermissionStatus | undefined> =>
    readStatus(whatItSaid(await hostLink.call(channel, 'status', { permission }, statusTakes))),

  /** Lets the phone ask the person. */
  request: async (permission: string): Promise<PermissionStatus | undefined> =>
    readStatus(whatItSaid(await hostLink.call(channel, 'request', { permission }, answerTakes))),

  /** Whether the app's page in the phone's settings was opened. */
  openSettings: async (): Promise<boolean> => saidYes(await hostLink.call(channel, 'openSettings')),

  /** The phone's own switch, which holds for every app. */
  isLocationOn: async (): Promise<boolean | undefined> =>
    readBool(whatItSaid(await hostLink.call(channel, 'isLocationOn'))) ?? undefined,

  /** Whether the page with that switch was opened. */
  openLocationSettings: async (): Promise<boolean> =>
    saidYes(await hostLink.call(channel, 'openLocationSettings')),
};

function readStatus(answer: unknown): PermissionStatus | undefined {
  return statuses.find((status) => status === answer);
}
