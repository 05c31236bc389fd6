/*
 * Holds the English and Persian texts against each other, used and unused ones alike. Each group
 * is flattened to dotted keys and merged into one map per language, which the first test compares
 * both ways. The second test looks at the groups themselves, since a merged map no longer shows
 * that a key came twice.
 */
import { expect, it } from 'vitest';
import { persianTexts } from './fa/persianTexts.ts';
import { homeTexts } from './homeTexts.ts';
import { startTexts } from './startTexts.ts';
import type { Texts } from './textTable.ts';
import { unusedPersianTexts } from './unused/fa/unusedPersianTexts.ts';
import { unusedTexts } from './unused/unusedTexts.ts';

/** Only an organisation that signs people in at their workplace needs them, and none of those speaks Persian yet. */
const englishOnly = [
  'password.forgotBody',
  'password.fromWorkplace',
  'password.forgotWorkplaceBody',
  'password.wrongHintWorkplace',
  'join.fromWorkplace',
  'join.fromWorkplaceTitle',
  'signIn.useWorkplacePasswordTitle',
  'account.deleteWorkplaceTitle',
  'account.deleteWorkplace',
  'account.deleteGoOn',
];

/**
 * Goes one level deep, as addTexts does: app with a title gives app.title, while the plain string
 * loading keeps its bare name.
 */
const flat = (texts: Texts): [string, string][] =>
  Object.entries(texts).flatMap(([area, entry]): [string, string][] =>
    typeof entry === 'string'
      ? [[area, entry]]
      : Object.entries(entry).map(([rest, text]) => [`${area}.${rest}`, text]),
  );

const english = new Map([startTexts, homeTexts, unusedTexts].flatMap(flat));
const persian = new Map([persianTexts, unusedPersianTexts].flatMap(flat));

/**
 * Sorted and without repeats, so a translation may change their order: restriction.until gives
 * {date}, {left}, {time} in both languages.
 */
const placeholdersOf = (text = '') => [...new Set(text.match(/\{\w+\}/g))].sort();

it('has every text in Persian too, but for a few, with the same placeholders', () => {
  // An exact match, so a key that gets its Persian text must also leave englishOnly.
  expect([...english.keys()].filter((key) => !persian.has(key)).sort()).toEqual([...englishOnly].sort());
  expect([...persian.keys()].filter((key) => !english.has(key))).toEqual([]);
  // Two arrays are never equal by !==, hence the comparison as strings.
  const differ = [...persian].filter(
    ([key, text]) => String(placeholdersOf(text)) !== String(placeholdersOf(english.get(key))),
  );
  expect(differ).toEqual([]);
});

it('has no text twice, and none that is empty or was left in the other language', () => {
  const read = [startTexts, homeTexts].flatMap(flat).map(([key]) => key);
  for (const unused of [unusedTexts, unusedPersianTexts])
    expect(flat(unused).filter(([key]) => read.includes(key))).toEqual([]);
  expect(flat(persianTexts).filter(([key]) => !read.includes(key))).toEqual([]);
  expect([...english].filter(([, text]) => !text.trim() || /[؀-ۿ]/.test(text))).toEqual([]);
  // One Persian letter is enough, so Latin names may stand inside a sentence; an empty text fails
  // here too.
  const untranslated = [...persian].filter(([, text]) => !/[؀-ۿ]/.test(text) && text !== 'Corvane');
  expect(untranslated).toEqual([]);
});
