/*
 * Checks how a text and its named tag are cut into runs, each written as language, colon and text.
 * A run without a language reads "null".
 */
import { expect, it } from 'vitest';
import { spokenRunsOf } from './spokenRunsOf.ts';

// 'علی' named "ar" becomes Persian because its last letter is U+06CC, which is among the letters
// that rule out Arabic; named "ur" it stays Urdu.
it.each<[string, string | null, string[]]>([
  ['Gate 4 is shut.', 'fa-IR', ['en: Gate 4 is shut.']],
  ['دو عدد Pizza Margherita آماده است.', 'fa', ['fa: دو عدد', 'en: Pizza Margherita', 'fa: آماده است.']],
  [' ۱۲ نفر', null, ['fa: ۱۲ نفر']],
  ['مرحبا', 'ar', ['ar: مرحبا']],
  ['علی', 'ar', ['fa: علی']],
  ['علی', 'ur', ['ur: علی']],
  ['مرحبا', 'en', ['fa: مرحبا']],
  ['五号桌', 'zh-TW', ['zh-TW: 五号桌']],
  ['𠀀 ok', 'en', ['zh: 𠀀', 'en: ok']],
  ['東京 Tower です', 'zh-TW', ['ja: 東京', 'en: Tower', 'ja: です']],
  ['コーヒー', 'ja-JP', ['ja-JP: コーヒー']],
  ['Здраво zdravo', 'sr-Latn', ['ru: Здраво', 'sr-Latn: zdravo']],
  ['Здраво zdravo', 'SR', ['sr: Здраво zdravo']],
  ['வணக்கம்', 'ta', ['ta: வணக்கம்']],
  ['வணக்கம்', 'en', ['null: வணக்கம்']],
  [' 12:30! ', 'en-US', ['en-US: 12:30!']],
  ['12', 'no tag', ['null: 12']],
  [' \n', 'en', []],
])('cuts %j, named %s', (text, named, runs) => {
  expect(spokenRunsOf(text, named).map((run) => `${run.language}: ${run.text}`)).toEqual(runs);
});
