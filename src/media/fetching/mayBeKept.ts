import type { ChatMedia } from '../../messages/ChatMedia.ts';

/** Whether the app may hold on to a picture or a video after it was shown. */
export function mayBeKept(media: ChatMedia): boolean {
  return media.protection === 'normal' && media.allowSave && media.allowCapture && !media.mobileOnly;
}
