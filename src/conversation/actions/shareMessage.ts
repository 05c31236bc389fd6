import Lock from '~icons/material-symbols/lock-outline';
import Share from '~icons/material-symbols/share-outline';
import { shareChannel } from '../../host/channels/shareChannel.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { copyWords } from './copyWords.ts';

/** Hands a message to another app, or to the clipboard where the device has no share sheet. */
export async function shareMessage({ body, media }: ChatMessage): Promise<void> {
  const toasts = AppNotifications.instance;
  if (media && !media.allowSave) {
    return toasts.warning('The person who sent this asked for it not to leave the app.', { icon: Lock });
  }
  // Its picture or video goes along as a file.
  notBuiltYet('media');
  const text = body.trim();
  if (!text) return;
  const outcome = await shareChannel.share({ text });
  if (outcome === 'shared') toasts.success('Shared', { icon: Share });
  if (outcome === 'nowhere') {
    await copyWords(text, 'This device has nothing to share to, so the words are on your clipboard.', 'info');
  }
}
