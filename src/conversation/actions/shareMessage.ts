/*
 * Shares a message's words and file through the device, after checking that its sender allows it.
 * The outcome decides what follows: a toast, a second press, or the clipboard.
 */
import Lock from '~icons/material-symbols/lock-outline';
import Share from '~icons/material-symbols/share-outline';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { shareChannel } from '../../host/channels/shareChannel.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { copyWords } from './copyWords.ts';
import { fileToHandOver, hasFileToHandOver } from './fileToHandOver.ts';

/** Hands a message to another app, or its words to the clipboard where the device has no share sheet. */
export async function shareMessage(visit: AccountVisit, message: ChatMessage): Promise<void> {
  const toasts = AppNotifications.instance;
  // Only an explicit false forbids it; a message without media goes on.
  if (message.media?.allowSave === false) {
    return toasts.warning('The person who sent this asked for it not to leave the app.', { icon: Lock });
  }
  const text = message.body.trim();
  // Both the false of a message without a file and an empty result become undefined, which is what
  // handOver accepts.
  const file = (hasFileToHandOver(message) && (await fileToHandOver(visit, message))) || undefined;
  if (visit.isOver || (!text && !file)) return;
  await handOver({ text, file });
}

async function handOver(what: { text: string; file: File | undefined }): Promise<void> {
  const toasts = AppNotifications.instance;
  const { text } = what;
  const outcome = await shareChannel.share(what);
  if (outcome === 'shared') toasts.success('Shared', { icon: Share });
  if (outcome === 'needsAPress') {
    toasts.show('Ready to share', {
      icon: Share,
      duration: 10_000,
      actionLabel: 'Share',
      // Browsers open a share sheet only on a fresh press, which the wait for the file can use up.
      // The file is at hand by now, so this press leads straight to the sheet.
      onAction: () => void handOver(what),
    });
  }
  if (outcome !== 'nowhere') return;
  if (!text) return toasts.error('This device has nothing to share to.');
  await copyWords(text, 'This device has nothing to share to, so the words are on your clipboard.', 'info');
}
