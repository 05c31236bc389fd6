import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { PendingAttachment } from './PendingAttachment.ts';

/** With the upload's id behind it, the action of a notice's "Stop". */
export const stopAction = 'send-stop:';

const titles = { image: 'Picture', video: 'Video', file: 'File', voice: 'Voice message' };

export function percentOf(upload: PendingAttachment): number {
  return Math.round((PendingAttachment.progress(upload) ?? 0) * 100);
}

/** Shows an upload outside the app while it is under way. */
export const uploadNotice = {
  show(upload: PendingAttachment): void {
    const { id, name, kind, file, sentBytes, preparing, conversation } = upload;
    // The app has named a recording, and not for people.
    const title = (kind !== 'voice' && name) || titles[kind];
    void SystemNotices.instance.sending(title, id, {
      sent: sentBytes,
      total: file.size,
      howFar: PendingAttachment.progress(upload) ?? 0,
      ...(preparing !== null && { saying: `${percentOf(upload)}%` }),
      stopWith: stopAction + id,
      goesTo: NoticeRoute.forConversation(conversation),
    });
  },

  remove: (id: string): void => void SystemNotices.instance.sent(id),
};
