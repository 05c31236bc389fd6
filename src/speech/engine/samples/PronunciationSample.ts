/*
 * Holds the sentences with which people can try out the voices, and fits them to what a server
 * offers. The built-in list sets which samples exist and in what order; `samplesFromServer`
 * changes only their text and whether they are offered.
 */
import { readObject, readText } from '../../../host/readers.ts';

/** A sentence that lets people hear how messages will sound. */
export interface PronunciationSample {
  readonly language: 'fa' | 'en' | 'mixed' | 'zh';
  readonly text: string;
  /** False: the device's voice reads it. */
  readonly voicedByTheServer: boolean;
  readonly offeredHere: boolean;
}

const ofTheServer = { voicedByTheServer: true, offeredHere: true };

export const builtInSamples: readonly PronunciationSample[] = [
  {
    language: 'fa',
    text: 'سفارش شماره ۱۰۴۷ برای میز پنج آماده است. لطفاً تا ساعت ۱۴:۳۰ تحویل دهید.',
    ...ofTheServer,
  },
  {
    language: 'en',
    text: 'Order 1047 for table five is ready. Please deliver it by half past two.',
    ...ofTheServer,
  },
  {
    language: 'mixed',
    text: 'دو عدد Pizza Margherita و یک Caesar Salad برای میز سه آماده است.',
    ...ofTheServer,
  },
  { language: 'zh', text: '五号桌的订单已经准备好了。', voicedByTheServer: false, offeredHere: true },
];

export function readsRightToLeft({ language }: PronunciationSample): boolean {
  return language === 'fa' || language === 'mixed';
}

/** The built-in samples, each with the sentence that a server's list has for it. */
export function samplesFromServer(entries: readonly unknown[]): PronunciationSample[] {
  const listed = new Map<string, { text: string; offeredHere: boolean }>();
  for (const entry of entries) {
    const { language, sentence, available } = readObject(entry) ?? {};
    const text = readText(sentence)?.trim();
    // Entries without a sentence are skipped, and a later one for the same language replaces the
    // earlier. Only a real `true` makes it offered; 1 does not.
    if (text) listed.set(readText(language)?.trim() ?? '', { text, offeredHere: available === true });
  }
  // The order of the spreads matters: a sample starts as not offered, and its entry, if there is
  // one, overrides that and the text. Unlisted samples keep their built-in sentence. The device's
  // own sample passes through untouched, whatever the server lists for it.
  return builtInSamples.map((sample) =>
    sample.voicedByTheServer ? { ...sample, offeredHere: false, ...listed.get(sample.language) } : sample,
  );
}
