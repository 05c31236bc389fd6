/*
 * Pins how the readers turn loosely typed fields into texts, whole numbers, rights and enumeration
 * words. The tables put one value under a key and read it back: the optional readers give null for
 * what they can't use, while intOrZero falls back to 0. The required readers throw instead, with a
 * message that names the field.
 */
import { describe, expect, it } from 'vitest';
import {
  boolMapOrEmpty,
  enumToken,
  intOrZero,
  optionalInt,
  optionalString,
  requiredDateTime,
  requiredInt,
  requiredMap,
  requiredString,
  requiredWord,
} from './contractReaders.ts';

describe('the readers of server documents', () => {
  it.each([
    [' Dock ', 'Dock'],
    [7, '7'],
    [false, 'false'],
    ['  ', null],
    [null, null],
    [undefined, null],
  ])('take %j as the text %j', (value, expected) => {
    expect(optionalString({ key: value }, 'key')).toBe(expected);
  });

  it.each([
    [12, 12, 12],
    [12.6, 12, 13],
    [-12.5, -12, -13],
    [' 12 ', 12, 12],
    ['12.5', null, 0],
    ['0x10', null, 0],
    [1e300, null, 0],
    [true, null, 0],
    [null, null, 0],
  ])('take %j as the number %j, or %j where a limit is meant', (value, expected, limit) => {
    expect(optionalInt({ key: value }, 'key')).toBe(expected);
    // The two part ways on fractions: optionalInt cuts -12.5 to -12, while intOrZero rounds 12.5
    // to 13 and puts the sign back.
    expect(intOrZero(value)).toBe(limit);
  });

  it.each([
    ['name is required.', () => requiredString({ name: ' ' }, 'name')],
    ['count is required.', () => requiredInt({ count: 'many' }, 'count')],
    ['expires_at is required.', () => requiredDateTime({ expires_at: 'soon' }, 'expires_at')],
    ['approval must be an object.', () => requiredMap({ approval: [] }, 'approval')],
    [
      'decision must be one of allow, deny.',
      () => requiredWord({ decision: 'Allow' }, 'decision', ['allow', 'deny']),
    ],
  ])('say "%s"', (message, read) => {
    expect(read).toThrow(new SyntaxError(message));
  });

  it('count a right as given only for exactly true, under any key', () => {
    // Parsed from text because JSON.parse makes `__proto__` an ordinary key of its own, where an
    // object literal would set the prototype.
    const rights = boolMapOrEmpty(JSON.parse('{"talk":true,"whisper":1,"sos":"true","__proto__":true}'));
    expect(Object.entries(rights)).toEqual([
      ['talk', true],
      ['whisper', false],
      ['sos', false],
      ['__proto__', true],
    ]);
    expect(boolMapOrEmpty([true])).toEqual({});
  });

  it('read the words of an enumeration in any case', () => {
    expect(enumToken(' APPROVED ')).toBe('approved');
  });
});
