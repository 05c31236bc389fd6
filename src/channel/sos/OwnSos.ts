import type { SosCountdownState } from './SosCountdownStore.ts';

/** How this person's own call for help stands. Whatever tells them of it reads this, and nothing else. */
export type OwnSos =
  | { readonly kind: 'none' }
  /** It can still be taken back, and nobody knows of it. */
  | { readonly kind: 'counting'; readonly countdown: SosCountdownState }
  /** Asked for, and not yet granted. */
  | { readonly kind: 'sending' }
  /** The same, for so long that they are told: it goes out by itself as soon as there is a connection. */
  | { readonly kind: 'waiting' }
  /** The channel has the alert, and the microphone is open. */
  | { readonly kind: 'live' }
  /** The channel has the alert, but the microphone is closed: for somebody else's SOS, as a rule. */
  | { readonly kind: 'notHeard' }
  /** It went out, and the service has not confirmed it since a break. */
  | { readonly kind: 'unconfirmed' }
  | { readonly kind: 'notSent'; readonly why: string }
  /** It went out, and is over although the person has not ended it. */
  | {
      readonly kind: 'stopped';
      /** Whose people may still have its alert. */
      readonly room?: string | undefined;
    };

export const OwnSos = {
  none: { kind: 'none' } as OwnSos,

  /** It is over against the person's will, and stays so until they have seen it. */
  hasFailed: ({ kind }: OwnSos): boolean => kind === 'notSent' || kind === 'stopped',

  /** From its countdown on. */
  isUnderWay: (sos: OwnSos): boolean => sos.kind !== 'none' && !OwnSos.hasFailed(sos),

  /** The countdown is over, and the call is not. */
  isOn: (sos: OwnSos): boolean => sos.kind !== 'counting' && OwnSos.isUnderWay(sos),

  /** The others have the alert, as far as this device knows. */
  isOut: ({ kind }: OwnSos): boolean => kind === 'live' || kind === 'notHeard' || kind === 'unconfirmed',
};
