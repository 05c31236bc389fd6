/** `over` and `declined` are for good. A call that was put aside rings again as soon as the server names it again. */
const stages = ['ringing', 'answering', 'placing', 'calling', 'up', 'declined', 'putAside', 'over'] as const;

export type CallStage = (typeof stages)[number];

/** It stays as it is. */
const o = null;

type Row = readonly [
  ringing: CallStage | null,
  answering: CallStage | null,
  placing: CallStage | null,
  calling: CallStage | null,
  up: CallStage | null,
];

/** What becomes of a call by each thing that happens: the column says how it stood. Nothing else decides that. */
// biome-ignore format: it is read by its columns
export const callSteps = {
  //               ringing      answering   placing    calling  up
  answer:         ['answering', o,          o,         o,       o     ],
  /** The server has named it: from here on it rings at the other side. */
  placed:         [o,           o,          'calling', o,       o     ],
  connected:      [o,           'up',       o,         'up',    o     ],
  takenElsewhere: ['over',      'over',     o,         o,       o     ],
  /** The server names it no more. An answer that is on its way finds out by itself what has become of the call. */
  ringsNoMore:    ['over',      o,          o,         o,       o     ],
  hangUp:         ['declined',  'declined', 'over',    'over',  'over'],
  /** Another call takes the phone, or no answer gets through. */
  makeWay:        ['putAside',  'putAside', 'over',    'over',  'over'],
  /** Nobody would see that the other phone still rings. */
  pageGoes:       [o,           o,          'over',    'over',  o     ],
  /** The window is closed or loaded anew. No later run can take the call up, but it can ring there. */
  windowGoes:     [o,           'putAside', 'over',    'over',  'over'],
  /** The server says so, or the account has gone. */
  end:            ['over',      'over',     'over',    'over',  'over'],
} as const satisfies Readonly<Record<string, Row>>;

export type CallEvent = keyof typeof callSteps;

/** Null where nothing changes. */
export const nextCallStage = (stage: CallStage, event: CallEvent): CallStage | null =>
  callSteps[event][stages.indexOf(stage)] ?? null;

export const isAtItsEnd = (stage: CallStage): boolean =>
  stage === 'declined' || stage === 'putAside' || stage === 'over';
