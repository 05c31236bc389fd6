/*
 * Opens a chat picture on a page of its own. A picture already refused only gets a toast. One that
 * belongs to the walkable pictures opens in the pager if there are others, and any other opens
 * alone. The single viewer can close with a refusal, which is explained after its page has gone.
 */
import PhoneLock from '~icons/material-symbols/phonelink-lock-outline-rounded';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { type MediaRefusal, mediaRefusalFor } from '../../messages/MediaRefusal.ts';
import { isProtected } from '../../messages/mediaOf.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { saveMedia } from '../actions/saveMedia.ts';
import { refusalWords } from '../bubbles/media/refusalWords.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { visibleMessages } from '../thread/ThreadState.ts';
import { ImageViewer } from './ImageViewer.tsx';
import { PicturesInThisChat } from './PicturesInThisChat.tsx';
import { picturesToWalk } from './picturesToWalk.ts';
import { UntilTakenBack } from './UntilTakenBack.tsx';

// A page that slides away would show its picture after its time.
const page = { name: 'picture', slides: false };

/** Among the conversation's other pictures, or alone. */
export async function openImage(thread: ChatThread, message: ChatMessage): Promise<void> {
  if (message.media?.refused) return tellWhyNot(mediaRefusalFor(message.media.refused));
  const save = (one: ChatMessage) => void saveMedia(thread, one);
  // Taken once, at opening, so the pager keeps this list while messages come and go underneath.
  const pictures = picturesToWalk(visibleMessages(thread.state.value));
  const start = pictures.findIndex(({ id }) => id === message.id);
  // -1 means that the message was filtered out, for instance as protected. With three pictures and
  // the second one tapped, `start` is 1.
  if (start >= 0 && pictures.length > 1) {
    return pushPage(
      (close) => (
        <PicturesInThisChat {...{ thread, pictures, start }} onSave={save} onClose={() => close()} />
      ),
      page,
    );
  }

  // Waits until the page has closed. Only `ImageViewer` can hand over a refusal; closing because
  // of a taken back message gives none.
  const refusal = await pushPage<MediaRefusal>(
    (close) => (
      <>
        <UntilTakenBack thread={thread} messageId={message.id} close={() => close()} />
        <ImageViewer message={message} onSave={() => save(message)} onClose={close} />
      </>
    ),
    page,
  );
  // The thread may have been closed while the picture was open, and then neither toast nor refresh
  // is wanted.
  if (thread.isClosed) return;
  if (refusal) tellWhyNot(refusal);
  // Closing an unprotected picture that was not refused costs no new load.
  if (refusal || isProtected(message)) await thread.loading.refresh();
}

function tellWhyNot(refusal: MediaRefusal): void {
  const toasts = AppNotifications.instance;
  if (refusal === 'notOnWeb') {
    toasts.warning(
      'Open this in the Corvane app. Pictures that disappear are only shown there, because a browser cannot stop them being saved or captured.',
      { title: 'Open it in the app', icon: PhoneLock },
    );
  } else {
    const { words, Icon } = refusalWords[refusal];
    toasts.warning(words, { icon: Icon });
  }
}
