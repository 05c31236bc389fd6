/** Which copy of a message's video. */
export type VideoSize = 'high' | 'small';

export type VideoHere = 'no' | 'coming' | 'yes';

export interface VideoState {
  readonly here: VideoHere;
  /** In bytes, like the total, which is 0 when none was announced. */
  readonly got: number;
  readonly total: number;
  /** The last download failed; one that was stopped did not. */
  readonly failed: boolean;
}

export const notHere: VideoState = { here: 'no', got: 0, total: 0, failed: false };

/** From 0 to 1; null while the size is not known. */
export function howFar({ here, got, total }: VideoState): number | null {
  if (here === 'yes') return 1;
  return total < 1 ? null : Math.min(got / total, 1);
}
