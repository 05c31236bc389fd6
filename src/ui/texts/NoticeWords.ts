import { noticeWordsChannel } from '../../host/channels/noticeWordsChannel.ts';
import { PttLocalizations, type TextValues } from './PttLocalizations.ts';
import type { AnyTextKey } from './TextKey.ts';

const english = new PttLocalizations('en');

/** What the host shows by itself, while no page of the app runs. */
const keysForAndroid: readonly AnyTextKey[] = [
  'notice.app',
  'notice.ownSos',
  'notice.onChannel.ready',
  'notice.onChannel.lost',
  'notice.channel.onChannel.name',
  'notice.channel.onChannel.about',
  'notice.call.title',
  'notice.channel.call.name',
  'notice.channel.call.about',
  'notice.voice.text',
  'notice.channel.voice.name',
  'notice.channel.voice.about',
  'notice.action.leave',
  'notice.action.mute',
  'notice.action.unmute',
  'notice.action.hangUp',
  'notice.action.pause',
  'notice.action.play',
  'notice.action.next',
];

/**
 * The words of notifications. Some are raised by the app and some by its Android host, so all of them are English,
 * whatever the app's language.
 */
export const NoticeWords = {
  text: (key: AnyTextKey): string => english.text(key),

  format: (key: AnyTextKey, values: TextValues): string => english.format(key, values),

  /** Two sentences on one line. */
  join(first: string, second: string): string {
    const [one, two] = [first.trim(), second.trim()];
    if (!one || !two) return one || two;
    return `${one}${/[.!?…؟]$/.test(one) ? ' ' : '. '}${two}`;
  },

  /** Without them the host keeps the words that it had. */
  async writeForAndroid(): Promise<void> {
    const words = Object.fromEntries(keysForAndroid.map((key) => [key, english.text(key)]));
    await noticeWordsChannel.keep(words).catch(() => {});
  },
};
