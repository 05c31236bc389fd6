import type { Glyph } from '../../../ui/elements/symbolInstead.tsx';

/** Something that can be done with a video while it plays. */
export interface VideoAction {
  readonly icon: Glyph;
  readonly label: string;
  readonly action: () => unknown;
}

export interface VideoToPlay {
  /** 0 for a video that is still being sent. */
  readonly messageId: number;
  readonly title: string;
  readonly poster?: Blob | null;
  /** Played in the place of anything fetched. */
  readonly localFile?: Blob;
  /** Where the full copy is fetched, and its size. */
  readonly from?: string;
  readonly totalBytes?: number;
  /** The same of the small copy. */
  readonly smallFrom?: string;
  readonly smallBytes?: number;
  /** False: nothing of it stays when the player closes. */
  readonly keep?: boolean;
  readonly actions?: readonly VideoAction[];
}

export const hasSmallCopy = ({ smallFrom, smallBytes = 0 }: VideoToPlay) =>
  Boolean(smallFrom) && smallBytes > 0;
