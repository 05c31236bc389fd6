/*
 * Turns the state of one file on its way into a silent, lasting notification with a progress bar.
 * Its id comes from the key alone, so each later call with the same key replaces the one before.
 */
import type { LocalNotification } from '../host/notifications/LocalNotification.ts';
import { readableBytes } from '../messages/readableBytes.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { NoticeRoute } from './NoticeRoute.ts';
import { noticeChannels } from './noticeChannels.ts';
import { idForTransfer } from './noticeIds.ts';

export interface TransferProgress {
  readonly goesTo?: NoticeRoute;
  /** From 0 to 1, where the bytes don't tell. */
  readonly howFar?: number;
  readonly incoming?: boolean;
  /** In the place of the numbers. */
  readonly saying?: string;
  /** In bytes. */
  readonly sent?: number;
  readonly total?: number;
  /** The action id of a "Stop" button. */
  readonly stopWith?: string;
}

export function transferNotification(
  file: string,
  key: string,
  transfer: TransferProgress,
): LocalNotification {
  const { goesTo, howFar, incoming, saying, sent = 0, total = 0, stopWith } = transfer;
  // `howFar` wins over the bytes. Without it and without a total the share is null, and the bar
  // shows no measure.
  const share = howFar ?? (total >= 1 ? sent / total : null);
  // Kept within 0 and 100: 150 bytes sent of 100 give 100, not 150. An unknown share counts as 0
  // here, for the words only.
  const percent = Math.round(Math.min(Math.max(share ?? 0, 0), 1) * 100);
  const numbers = { sent: readableBytes(sent) || '0 B', total: readableBytes(total), percent };
  return {
    id: idForTransfer(key),
    channel: noticeChannels.transfers,
    title: NoticeWords.format(incoming ? 'notice.file.getting' : 'notice.file.sending', { file }),
    body: saying ?? NoticeWords.format(total >= 1 ? 'notice.file.progress' : 'notice.file.starting', numbers),
    ...(goesTo && { payload: NoticeRoute.encode(goesTo) }),
    buttons: stopWith
      ? [{ id: stopWith, label: NoticeWords.text('notice.action.stop'), opensTheApp: false }]
      : [],
    priority: 'low',
    category: 'progress',
    group: noticeChannels.transfers.id,
    ongoing: true,
    silent: true,
    alertsOnlyOnce: true,
    progress: share === null ? 'indeterminate' : percent,
  };
}
