/** How this person's own call for help stands. Whatever tells them of it reads this, and nothing else. */
export type OwnSos =
  | { readonly kind: 'none' }
  /** Asked for, and not yet granted. */
  | { readonly kind: 'sending' }
  /** The channel has the alert, and the microphone is open. */
  | { readonly kind: 'live' }
  /** The channel has the alert, but the microphone is closed: for somebody else's SOS, as a rule. */
  | { readonly kind: 'notHeard' }
  /** It went out, and the service has not confirmed it since a break. */
  | { readonly kind: 'unconfirmed' }
  | { readonly kind: 'notSent'; readonly why: string }
  /** It went out, and is over although the person has not ended it. */
  | { readonly kind: 'stopped' };

export const OwnSos = {
  none: { kind: 'none' } as OwnSos,

  /** It is over against the person's will, and stays so until they have seen it. */
  hasFailed: ({ kind }: OwnSos): boolean => kind === 'notSent' || kind === 'stopped',

  isOn: (sos: OwnSos): boolean => sos.kind !== 'none' && !OwnSos.hasFailed(sos),
};
