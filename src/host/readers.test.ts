/*
 * Passes every sample through five readers: each must return its own kind unchanged and its
 * fallback for the rest.
 */
import { expect, it } from 'vitest';
import { readBool, readInt, readList, readObject, readText } from './readers.ts';

/**
 * `readInt` must refuse three of the numbers: 2 ** 53 is one more than the largest safe integer.
 */
const values = {
  text: '7',
  int: 7,
  half: 7.5,
  tooLarge: 2 ** 53,
  notANumber: Number.NaN,
  yes: true,
  list: [1],
  object: { a: 1 },
  null: null,
  missing: undefined,
};

it.each([
  ['readText', readText, ['text'], null],
  ['readInt', readInt, ['int'], null],
  ['readBool', readBool, ['yes'], null],
  ['readList', readList, ['list'], []],
  ['readObject', readObject, ['object'], null],
])('%s takes its own kind of value and nothing else', (_name, read, own, otherwise) => {
  for (const [name, value] of Object.entries(values)) {
    expect(read(value), name).toEqual(own.includes(name) ? value : otherwise);
  }
});
