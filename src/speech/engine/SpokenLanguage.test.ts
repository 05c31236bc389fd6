/*
 * Feeds pairs of engine answers, null for none, through `readSpokenLanguage` and `headline`
 * together. The tags also cover odd case, an underscore, a region without a name and a language
 * without one.
 */
import { expect, it } from 'vitest';
import { headline, readSpokenLanguage } from './SpokenLanguage.ts';

it.each([
  [true, false, 'fa_IR', 'Persian (Iran) is ready'],
  [null, true, 'en-NZ', 'English is ready'],
  [null, null, 'sw-KE', 'This phone could not be asked about sw-KE'],
  [null, false, 'EN-gb', 'This phone cannot speak English (United Kingdom)'],
  [false, true, 'de', 'German is not on this phone yet'],
  [false, null, 'de', 'This phone cannot speak German'],
])('installed %s, known %s: %s', (installed, known, tag, line) => {
  expect(headline(readSpokenLanguage(installed, known, tag))).toBe(line);
});
