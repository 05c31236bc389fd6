/*
 * Describes a gallery page with two examples, so that both kinds of line can be looked at without
 * a conversation.
 */
import type { GalleryPage } from '../../../ui/gallery/GalleryPage.ts';
import { DayBreak } from './DayBreak.tsx';
import { NewMessagesLine } from './NewMessagesLine.tsx';

export const page: GalleryPage = {
  title: 'Lines between messages',
  about: 'Where a day begins in a conversation, and where its unread messages do.',
  examples: {
    'A day': () => <DayBreak name="Yesterday" />,
    'New messages': NewMessagesLine,
  },
};
