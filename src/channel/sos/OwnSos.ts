import { ago } from '../../host/ago.ts';

/** How a call for help may stand, in the order in which `ownSosSteps` lists it. */
export const ownSosKinds = [
  'none',
  /** It can still be taken back, and nobody knows of it. `SosCountdownStore` has its deadline. */
  'counting',
  /** Asked for, and not yet granted. */
  'sending',
  /** The same, for so long that they are told. The app keeps trying, and nobody knows whether the others have it. */
  'waiting',
  /** The channel has the alert, and the microphone is open. */
  'live',
  /** The channel has the alert, but the service has taken the floor from its caller, and their microphone is closed. */
  'notHeard',
  /** It went out, and the service has not confirmed it since a break. */
  'unconfirmed',
  /** Nobody has it, and that is certain. */
  'notSent',
  /** It went out, or may have, and is over although the person has not ended it. The others may still have its alert. */
  'stopped',
] as const;

export type OwnSosKind = (typeof ownSosKinds)[number];

/** How this person's own call for help stands. Whatever tells them of it reads this, and nothing else. */
export type OwnSos = (
  | { readonly kind: Exclude<OwnSosKind, 'notSent'> }
  | { readonly kind: 'notSent'; readonly why: string }
) & {
  /** When it ceased to be under way, by whatever that was. */
  readonly endedAt?: number;
};

const justNow = 1_000;

export const OwnSos = {
  none: { kind: 'none' } as OwnSos,

  /** It is over against the person's will, and stays so until they have seen it. */
  hasFailed: ({ kind }: OwnSos): boolean => kind === 'notSent' || kind === 'stopped',

  /** From its countdown on. */
  isUnderWay: (sos: OwnSos): boolean => sos.kind !== 'none' && !OwnSos.hasFailed(sos),

  /** The countdown is over, and the call is not. */
  isOn: (sos: OwnSos): boolean => sos.kind !== 'counting' && OwnSos.isUnderWay(sos),

  /** Whoever presses a button so soon after it wants to end it, and doesn't know yet that it has ended. */
  hasJustEnded: ({ endedAt = -Infinity }: OwnSos): boolean => ago(endedAt) < justNow,

  /** The others have the alert, as far as this device knows. */
  isOut: ({ kind }: OwnSos): boolean => kind === 'live' || kind === 'notHeard' || kind === 'unconfirmed',
};
