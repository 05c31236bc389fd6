export interface PickedFromGallery {
  readonly file: File;
  readonly isVideo: boolean;
  /** Of a picture that is sent again. */
  readonly clientKey?: string;
  readonly mayHaveArrived?: boolean;
}

export interface GalleryPick {
  /** In the order in which they were chosen. */
  readonly items: readonly PickedFromGallery[];
  /** Trimmed; it may be empty. */
  readonly caption: string;
}

/** So many pictures and videos go in one send. */
export const mostInOneSend = 10;
