import type { OwnSos } from './OwnSos.ts';

type Kind = OwnSos['kind'];

export const ownSosKinds = [
  'none',
  'counting',
  'sending',
  'waiting',
  'live',
  'notHeard',
  'unconfirmed',
  'notSent',
  'stopped',
] as const satisfies readonly Kind[];

/** It stays as it is. */
const o = null;

type RowOf<Columns> = { readonly [column in keyof Columns]: Kind | null };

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
  /** The person ends it. */
  end:            [o,          'none',    'none',    'none',    'none',        'none',        'none',     'none',     'none'    ],
  takesLong:      [o,          o,         'waiting', o,         o,             o,             o,          o,          o         ],
  /** On the channel, or back on it. */
  arrived:        [o,          o,         o,         o,         'unconfirmed', 'unconfirmed', o,          o,          o         ],
  lineLost:       [o,          o,         o,         o,         'unconfirmed', 'unconfirmed', o,          o,          o         ],
  /** No answer came because the line was dead, as shows only now. */
  lineWasDead:    [o,          o,         o,         o,         o,             o,             o,          'waiting',  'waiting' ],
  granted:        [o,          o,         'live',    'live',    o,             o,             'live',     o,          o         ],
  refused:        [o,          o,         'notSent', 'notSent', o,             o,             'stopped',  o,          o         ],
  unanswered:     [o,          o,         'notSent', 'notSent', o,             o,             o,          o,          o         ],
  /** The microphone was closed, and not by the person. */
  silenced:       [o,          o,         o,         o,         'notHeard',    o,             o,          o,          o         ],
  nobodySpeaks:   [o,          o,         o,         o,         o,             'unconfirmed', o,          o,          o         ],
  endedByOthers:  [o,          o,         'notSent', 'notSent', 'stopped',     'stopped',     'stopped',  o,          o         ],
  /** Also for another one, where a call that has not been out yet goes out. */
  leftChannel:    [o,          o,         o,         o,         'stopped',     'stopped',     'stopped',  o,          o         ],
  /** They are on none, and none is being joined or taken up. */
  noChannelComes: [o,          o,         'notSent', 'notSent', 'stopped',     'stopped',     'stopped',  o,          o         ],
  accountLeft:    [o,          'notSent', 'notSent', 'notSent', 'stopped',     'stopped',     'stopped',  o,          o         ],
} as const satisfies Readonly<Record<string, RowOf<typeof ownSosKinds>>>;

export type OwnSosEvent = keyof typeof ownSosSteps;

/** One that was out is never called "not sent", however a later try ends: the others may still have its alert. */
export function nextOwnSos(kind: Kind, event: OwnSosEvent, wasOut = false): Kind {
  const next = ownSosSteps[event][ownSosKinds.indexOf(kind)] ?? kind;
  const isOnlyTakenBack = kind === 'counting' && next === 'none';
  return wasOut && (next === 'notSent' || isOnlyTakenBack) ? 'stopped' : next;
}
