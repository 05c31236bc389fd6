import { hostLink } from '../HostLink.ts';

export const noticeWordsChannel = {
  /** For the notices that the phone shows while no page of the app runs. A browser shows none. */
  async keep(words: Readonly<Record<string, string>>): Promise<void> {
    await hostLink.call('corvane/notice_words', 'keep', { words });
  },
};
