import { AttachmentOpener } from '../../media/fetching/AttachmentOpener.ts';
import { KeptVideos } from '../../media/videos/KeptVideos.ts';
import { wantedVideoOf } from '../../media/videos/wantedVideoOf.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { attachmentPath } from '../../messages/mediaOf.ts';
import { openImage } from '../viewers/openImage.tsx';
import { openVideo } from '../viewers/openVideo.tsx';
import { playVoiceNote } from '../voice/playVoiceNote.ts';
import type { ChatThread } from './ChatThread.ts';
import { visibleMessages } from './ThreadState.ts';

/** What a tap on a message's picture, video, file or voice note does. */
export class ThreadMedia {
  private readonly thread: ChatThread;

  constructor(thread: ChatThread) {
    this.thread = thread;
  }

  /**
   * Resolves when the viewer has closed, or the file has been handed on. A page that covers the conversation gives
   * its own `showInChat`, since it has to get out of the way.
   */
  async open(
    message: ChatMessage,
    showInChat: () => void = () => void this.thread.scrolling.showQuoted(message.id),
  ): Promise<void> {
    const { thread } = this;
    const { attachment, media, hasImage, id } = message;
    if (thread.isClosed) return;
    if (attachment?.kind === 'video') return openVideo(thread, message, showInChat);
    if (attachment?.kind === 'voice') return playVoiceNote(message, visibleMessages(thread.state.value));
    if (attachment?.kind !== 'file' && (hasImage || media?.kind === 'image'))
      return openImage(thread, message);
    const name = attachment?.name.trim() || media?.name.trim() || 'file';
    await AttachmentOpener.of(thread.visit).open(name, id, attachmentPath(message));
  }

  /** The download goes on when the conversation closes. */
  fetchVideo(message: ChatMessage): void {
    void KeptVideos.of(this.thread.visit).fetchForLater(wantedVideoOf(message));
  }

  stopVideo({ id }: ChatMessage): void {
    KeptVideos.of(this.thread.visit).stopAnySize(id);
  }
}
