/*
 * Gathers what the player needs to show a message's video: its addresses and sizes, a poster if
 * one is held, and the actions for its menu. The player gets these together with a watcher that
 * closes it if the message is taken back. Saving and opening elsewhere work on the message itself,
 * not on the player's copy.
 */
import Download from '~icons/material-symbols/download-rounded';
import OpenIn from '~icons/material-symbols/open-in-new-rounded';
import Show from '~icons/material-symbols/visibility-outline-rounded';
import { AttachmentOpener } from '../../media/fetching/AttachmentOpener.ts';
import { ChatMediaStore } from '../../media/fetching/ChatMediaStore.ts';
import { wantedVideoOf } from '../../media/videos/wantedVideoOf.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { mediaOf } from '../../messages/mediaOf.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { fileToHandOver } from '../actions/fileToHandOver.ts';
import { saveMedia } from '../actions/saveMedia.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { UntilTakenBack } from './UntilTakenBack.tsx';
import { ChatVideoPlayer } from './video/ChatVideoPlayer.tsx';
import type { VideoAction } from './video/VideoToPlay.ts';

export function openVideo(thread: ChatThread, message: ChatMessage, showInChat: () => void): Promise<void> {
  // The larger copy is asked for here; the small one goes along separately, so that the player can
  // change between them.
  const { address, bytes, keep } = wantedVideoOf(message, 'high');
  const media = mediaOf(message);
  const video = {
    messageId: message.id,
    title: nameOf(message) || 'Video',
    poster: ChatMediaStore.of(thread.visit).held(media),
    from: address,
    totalBytes: bytes,
    smallFrom: media.smallUrl ?? '',
    smallBytes: media.smallBytes,
    keep,
    actions: whatCanBeDoneWithAVideo(thread, message, showInChat),
  };
  return ChatVideoPlayer.open(video, (close) => (
    <UntilTakenBack thread={thread} messageId={message.id} close={close} />
  ));
}

/**
 * Empty for a missing or blank name, which is why the callers fall back with `||` and not `??`.
 */
const nameOf = ({ attachment }: ChatMessage) => attachment?.name.trim() ?? '';

function whatCanBeDoneWithAVideo(
  thread: ChatThread,
  message: ChatMessage,
  showInChat: () => void,
): VideoAction[] {
  const { media, attachment, isTimed } = message;
  const show = {
    icon: Show,
    label: 'Show in chat',
    // Leaves the player first, as it covers the chat in which the message is to be shown.
    action() {
      Pages.back();
      showInChat();
    },
  };
  // `allowSave` decides when it is set, and `canDownload` only otherwise: true and false together
  // still allow saving. Only an explicit false forbids it, so a message that says neither can be
  // saved. A timed one never can.
  if (isTimed || (media?.allowSave ?? attachment?.canDownload) === false) return [show];
  return [
    { icon: Download, label: 'Save to gallery', action: () => saveMedia(thread, message) },
    { icon: OpenIn, label: 'Open in...', action: () => openElsewhere(thread, message) },
    show,
  ];
}

/**
 * Without a file it shows an error, unless the thread has been closed in the meantime.
 */
async function openElsewhere(thread: ChatThread, message: ChatMessage): Promise<void> {
  const file = await fileToHandOver(thread.visit, message);
  if (file) await AttachmentOpener.of(thread.visit).openFile(file, nameOf(message) || 'the video', file.name);
  else if (!thread.isClosed) AppNotifications.instance.error('Could not open the video');
}
