import { type OwnSosKind, ownSosKinds } from './OwnSos.ts';

/** It stays as it is. */
const o = null;

type RowOf<Columns> = { readonly [column in keyof Columns]: OwnSosKind | null };

/**
 * What becomes of a call for help by each thing that happens: the column says how it stood. Nothing else decides that.
 */
// biome-ignore format: it is read by its columns
export const ownSosSteps = {
  //               none        counting   sending    waiting    live           notHeard       unconfirmed notSent     stopped
  /** A button, a key, a headset or a shake asks for it. */
  press:          ['counting', o,         o,         o,         o,             o,             o,          'counting', 'counting'],
  /** The countdown is over, or they send it again. */
  goOut:          ['sending',  'sending', o,         o,         o,             o,             o,          'sending',  'sending' ],
  takesLong:      [o,          o,         'waiting', o,         o,             o,             o,          o,          o         ],
  granted:        [o,          o,         'live',    'live',    o,             o,             'live',     o,          o         ],
  /** The microphone was closed, and not by the person. */
  silenced:       [o,          o,         o,         o,         'notHeard',    o,             o,          o,          o         ],
  /** It has to be granted anew: after a break, where the app has taken them, and once nobody else is in its way. */
  inDoubt:        [o,          o,         o,         o,         'unconfirmed', 'unconfirmed', o,          o,          o         ],
  /** The service says no, or somebody else has ended it. */
  refused:        [o,          o,         'notSent', 'notSent', 'stopped',     'stopped',     'stopped',  o,          o         ],
  /** By their own wish. On another one, a call that has not been out yet goes out. */
  leftChannel:    [o,          o,         o,         o,         'stopped',     'stopped',     'stopped',  o,          o         ],
  /** None is being joined or taken up. So it is, too, when the account leaves, and where the deadline was long ago. */
  noChannelComes: [o,          'notSent', 'notSent', 'notSent', 'stopped',     'stopped',     'stopped',  o,          o         ],
  /** The person ends it. */
  end:            [o,          'none',    'none',    'none',    'none',        'none',        'none',     'none',     'none'    ],
} as const satisfies Readonly<Record<string, RowOf<typeof ownSosKinds>>>;

export type OwnSosEvent = keyof typeof ownSosSteps;

/** "Not sent" is certain. Once a service was asked for it, the others may have its alert, whatever is answered later. */
export function nextOwnSos(kind: OwnSosKind, event: OwnSosEvent, wasAskedFor = false): OwnSosKind {
  const next = ownSosSteps[event][ownSosKinds.indexOf(kind)] ?? kind;
  const isOnlyTakenBack = kind === 'counting' && next === 'none';
  return wasAskedFor && (next === 'notSent' || isOnlyTakenBack) ? 'stopped' : next;
}
