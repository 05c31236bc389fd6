/*
 * Gets the file behind a message, hands it to the device and turns the outcome into a toast.
 */
import { filesChannel, type SaveOutcome } from '../../host/channels/filesChannel.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isVideo } from '../../messages/mediaOf.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { fileToHandOver } from './fileToHandOver.ts';

/** Saves a message's picture or video to the phone's gallery, or gives it to a browser's downloads. */
export async function saveMedia(thread: ChatThread, message: ChatMessage): Promise<void> {
  const file = await fileToHandOver(thread.visit, message);
  const outcome = file ? await save(file, message) : 'failed';
  // The account may have ended during either wait, and its toast must not appear to whoever comes
  // next.
  if (thread.visit.isOver) return;
  const toasts = AppNotifications.instance;
  if (outcome === 'saved') toasts.success('Saved to your gallery');
  if (outcome === 'downloading') toasts.info('Download started');
  if (outcome === 'failed') toasts.error(`Could not save the ${isVideo(message) ? 'video' : 'picture'}`);
}

function save(file: File, message: ChatMessage): Promise<SaveOutcome> {
  if (isVideo(message)) return filesChannel.saveToLibrary(file, file.name, 'video', 'Corvane');
  // Milliseconds times 1000 keep two saves of one picture apart: message 5 at clock time 2000 ends
  // in 5_2000000.jpg. A video keeps the name of its file.
  return filesChannel.saveToLibrary(file, `corvane_${message.id}_${Date.now() * 1000}.jpg`, 'image');
}
