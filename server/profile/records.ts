/** How somebody shows themselves, beside their name and words. */
export interface Profile {
  /** The ready-made picture that stands there without a photograph; empty for none. */
  preset: string;
  photographs: Photograph[];
  lastPhotographId?: number;
  /** New words that a manager has yet to read. */
  bioWaiting: string;
  acceptsWhisper: boolean;
  acceptsCallsOnChannel: boolean;
  /** What became of the account, the newest first. */
  history: AccountNews[];
}

export interface Photograph {
  id: number;
  state: 'approved' | 'pending' | 'rejected';
  showing: boolean;
  jpeg: Buffer;
}

export interface AccountNews {
  id: number;
  /** Such as `rank`, `right`, `picture` or `warning`. */
  kind: string;
  said: string;
  why: string;
  by: string;
  severity: string;
  at: string;
}
