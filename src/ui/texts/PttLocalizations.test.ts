/*
 * Checks how texts are found, filled in and set in their direction. Tests add their own texts to
 * the shared table first, then read them through an object for one language or through t.
 */
import { describe, expect, it } from 'vitest';
import { PttLocalizations, t } from './PttLocalizations.ts';
import { addTexts } from './textTable.ts';

describe('PttLocalizations', () => {
  it('looks a text up in its own language, then in English, and gives the key when there is none', () => {
    addTexts('fa', { action: { save: 'ذخیره' } });
    const persian = new PttLocalizations('fa-IR');

    expect(persian.text('action.save')).toBe('ذخیره');
    expect(persian.text('action.cancel')).toBe('Cancel');
    // Every object inherits a "constructor", so a plain property lookup would find a function here
    // instead of no text.
    expect(persian.text('action.constructor')).toBe('action.constructor');
    expect(new PttLocalizations('de').text('action.save')).toBe('Save');
    expect(t('action.save')).toBe('Save');
  });

  // The order matters: importing homeTexts.ts is what adds the texts, so the key has to be asked
  // for once before it.
  it('has the texts of the home screen once the signed-in part is loaded', async () => {
    expect(t('ptt.chat')).toBe('ptt.chat');
    await import('./homeTexts.ts');
    expect(t('ptt.chat')).toBe('Chat');
  });

  // The name contains a placeholder and the signs "$&" and "$'", which String.replace would expand
  // in a replacement string. Both must come out unchanged, so "{n}" inside the name does not
  // become 3.
  it('fills placeholders with values just as they are', () => {
    addTexts('en', { sample: { text: '{name} asked {name}, {n} times' } });
    const texts = new PttLocalizations('en');

    expect(texts.format('sample.text', { name: "{n} $& $'", n: 3 })).toBe(
      "{n} $& $' asked {n} $& $', 3 times",
    );
    // A missing value leaves its placeholder standing, while 0 counts as a value.
    expect(texts.format('sample.text', { n: 0 })).toBe('{name} asked {name}, 0 times');
    expect(texts.versionMessage(true, '1.6.0')).toBe('A new version (1.6.0) is required to continue.');
  });

  // U+2068 and U+2069 isolate a piece of text, so its direction doesn't disturb what surrounds it.
  // One value that runs against the sentence is enough to have the other texts wrapped as well:
  // with a Persian name in an English sentence, the position gets the marks too. The number 2 gets
  // none, and a list is wrapped name by name.
  it('keeps apart what is written from right to left and what is not, and leaves every other text as it is', () => {
    addTexts('en', {
      sos: { where: 'Position of {name}: {place}' },
      hands: { more: '{name} and {count} more' },
    });
    addTexts('fa', { sos: { where: 'موقعیت {name}: {place}' } });
    const place = '3.13000, 54.60000';
    const [english, persian] = [new PttLocalizations('en'), new PttLocalizations('fa')];
    expect([
      english.format('sos.where', { name: 'سارا', place }),
      persian.format('sos.where', { name: 'Ada', place }),
      english.format('hands.more', { name: 'سارا', count: 2 }),
      english.format('hands.more', { name: ['سارا', 'Tomasz Zieliński'], count: 2 }),
      english.format('hands.more', { name: ['Ada', 'Ben'], count: 2 }),
      english.format('sos.where', { name: 'Ada', place }),
    ]).toEqual([
      `Position of \u2068سارا\u2069: \u2068${place}\u2069`,
      `موقعیت \u2068Ada\u2069: \u2068${place}\u2069`,
      '\u2068سارا\u2069 and 2 more',
      '\u2068سارا\u2069, \u2068Tomasz Zieliński\u2069 and 2 more',
      'Ada, Ben and 2 more',
      `Position of Ada: ${place}`,
    ]);
  });

  // The compiler guards this: if the call without a value were ever accepted, the expected error
  // would be missing and type checking would fail.
  it('leaves no value out unnoticed', () => {
    expect(t('guest.visiting', { branch: 'Harbour' })).toBe('Visiting Harbour');
    // @ts-expect-error A text with a placeholder needs its value.
    expect(t('guest.visiting')).toBe('Visiting {branch}');
  });

  // "iw" is the older code for Hebrew, which some devices still report.
  it.each([
    ['fa', 'rtl'],
    ['iw', 'rtl'],
    ['en-GB', 'ltr'],
    ['tr', 'ltr'],
  ])('writes %s %s', (locale, direction) => {
    expect(new PttLocalizations(locale).textDirection).toBe(direction);
  });

  // A region is dropped to find a language on offer; one that isn't offered, or none at all, gives
  // English.
  it.each([
    ['de', 'en'],
    ['fa-IR', 'fa'],
    [undefined, 'en'],
  ])('answers a device set to %s in %s', (locale, expected) => {
    expect(PttLocalizations.resolve(locale, ['en', 'fa'])).toBe(expected);
  });
});
