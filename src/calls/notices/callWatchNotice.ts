import type { LocalNotification } from '../../host/notifications/LocalNotification.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';

/** Stands for as long as the phone watches for calls. */
export const callWatchNotice = (): LocalNotification => ({
  id: 908172,
  channel: {
    id: 'corvane_call_watch',
    name: NoticeWords.text('notice.channel.online.name'),
    description: NoticeWords.text('notice.channel.online.about'),
    importance: 'low',
    sound: null,
    vibration: true,
  },
  title: NoticeWords.text('notice.app'),
  body: NoticeWords.text('notice.online.text'),
  priority: 'low',
  ongoing: true,
});
