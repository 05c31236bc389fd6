/*
 * Gives each kind of attachment a word and an icon, so that different places describe it alike.
 * The Record type makes a kind without an entry a compile error.
 */
import Document from '~icons/material-symbols/description-outline-rounded';
import Picture from '~icons/material-symbols/image-outline-rounded';
import Microphone from '~icons/material-symbols/mic-outline-rounded';
import Camera from '~icons/material-symbols/videocam-outline-rounded';
import type { ChatAttachmentKind } from '../../messages/ChatAttachment.ts';
import type { AppToastIcon } from '../../ui/toasts/AppNotifications.ts';

export const lookOfAKind: Record<ChatAttachmentKind, { word: string; icon: AppToastIcon }> = {
  image: { word: 'Picture', icon: Picture },
  video: { word: 'Video', icon: Camera },
  file: { word: 'File', icon: Document },
  voice: { word: 'Voice message', icon: Microphone },
};
