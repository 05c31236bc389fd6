/** How the pictures of a send are protected. */
export interface PhotoSendOptions {
  /** The picture goes after so many seconds; 0 for one that stays. */
  readonly ttlSeconds: number;
  /** Each receiver may open it once, on one device. */
  readonly viewOnce: boolean;
  readonly allowScreenshot: boolean;
  readonly allowSave: boolean;
}

export const unprotected: PhotoSendOptions = {
  ttlSeconds: 0,
  viewOnce: false,
  allowScreenshot: true,
  allowSave: true,
};

export function withoutATimer(options: PhotoSendOptions): PhotoSendOptions {
  return { ...options, ttlSeconds: 0, viewOnce: false };
}
