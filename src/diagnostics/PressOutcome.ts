const wireWords = {
  talkStarted: 'talk_started',
  talkStopped: 'talk_stopped',
  sosRaised: 'sos_raised',
  sosCancelled: 'sos_cancelled',
  sosEnded: 'sos_ended',
  /** Neither talk nor SOS was meant: it was told who calls, or that their talk had ended. */
  answered: 'answered',
  ignoredOffChannel: 'ignored_off_channel',
  notActed: 'not_acted',
  refused: 'refused',
} as const;

/** What became of one headset press, as the rows spell it. */
export type PressOutcome = (typeof wireWords)[keyof typeof wireWords];

export const PressOutcome = {
  ...wireWords,
  fromWire: (word: unknown): PressOutcome | null =>
    Object.values(wireWords).find((one) => one === word) ?? null,
};
