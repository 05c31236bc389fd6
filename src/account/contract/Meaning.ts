/** What a refusal means: the answers to the only questions that code may ask of one. */
export interface Meaning {
  /**
   * - `nothing`: nobody has decided anything, or it may be the word of something in between.
   * - `theAdmission`: with another one the voice service may let them in.
   * - `aGuest`: the person themselves, if they are one. Else it means a colleague's visit.
   * - `somebody`: the person, or somebody else, such as a colleague whom they called.
   * - `them`: the person, whatever was asked for.
   */
  readonly about:
    | 'nothing'
    | 'theRequest'
    | 'theSession'
    | 'theAdmission'
    | 'theChannel'
    | 'aGuest'
    | 'somebody'
    | 'them';
  /** `forNow` passes by itself. `untilItIsChanged` has to be undone by somebody, who may do so soon. */
  readonly holds: 'forNow' | 'untilItIsChanged' | 'forGood';
  /** For how many milliseconds a renewal must be refused so until the session is over. Null where it goes on. */
  readonly endsASessionAfter: number | null;
}

const atOnce = 0;
const minute = 60_000;
/** While a server is being replaced, its gateway may answer anything. */
const tenMinutes = 10 * minute;

const means = (
  about: Meaning['about'],
  holds: Meaning['holds'],
  endsASessionAfter: number | null,
): Meaning => ({ about, holds, endsASessionAfter });

export const meanings = {
  notNow: means('nothing', 'forNow', null),
  /** Any gateway says it, and one with a wrong setting says it to everybody. */
  unclear: means('nothing', 'forNow', tenMinutes),
  refused: means('theRequest', 'untilItIsChanged', tenMinutes),
  newPassword: means('theRequest', 'untilItIsChanged', null),
  newSession: means('theSession', 'forNow', atOnce),
  newAdmission: means('theAdmission', 'forNow', tenMinutes),
  channelClosed: means('theChannel', 'untilItIsChanged', tenMinutes),
  offTheChannel: means('theChannel', 'forGood', tenMinutes),
  visitOver: means('aGuest', 'forGood', atOnce),
  otherBranch: means('them', 'forGood', atOnce),
  noSuchBranch: means('them', 'forGood', tenMinutes),
  notLetIn: means('somebody', 'forGood', atOnce),
  /** A manager may let them in within a minute. */
  notYetLetIn: means('somebody', 'forGood', minute),
} satisfies Record<string, Meaning>;
