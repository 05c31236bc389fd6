import { readInt, readObject } from '../host/readers.ts';
import { parseIsoDate } from './isoDate.ts';

/**
 * What the server's documents have in common. A field that must be there and isn't fails with a text that
 * names it, in the same kind of error as a text that is no JSON: the code that reads an answer catches both at once.
 */
export function unreadable(message: string): never {
  throw new SyntaxError(message);
}

export type JsonObject = Readonly<Record<string, unknown>>;

export function jsonObject(value: unknown): JsonObject {
  return readObject(value) ?? unreadable('An object was expected.');
}

/** Some servers send a number where a text is meant. What is missing has an empty text. */
export function textForm(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === null || value === undefined ? '' : JSON.stringify(value);
}

export function optionalString(json: JsonObject, key: string): string | null {
  return textForm(json[key]).trim() || null;
}

export function requiredString(json: JsonObject, key: string): string {
  return optionalString(json, key) ?? unreadable(`${key} is required.`);
}

export function parseInteger(text: string): number | null {
  return /^\s*[+-]?\d+\s*$/.test(text) ? readInt(Number(text)) : null;
}

export function optionalInt(json: JsonObject, key: string): number | null {
  const value = json[key];
  return typeof value === 'number' ? readInt(Math.trunc(value)) : parseInteger(textForm(value));
}

export function requiredInt(json: JsonObject, key: string): number {
  return optionalInt(json, key) ?? unreadable(`${key} is required.`);
}

export function checkRange(key: string, value: number, least: number, most: number): void {
  if (value < least || value > most) unreadable(`${key} must be between ${least} and ${most}.`);
}

export function requiredMap(json: JsonObject, key: string): JsonObject {
  return readObject(json[key]) ?? unreadable(`${key} must be an object.`);
}

export function optionalDateTime(json: JsonObject, key: string): Date | null {
  return parseIsoDate(textForm(json[key]));
}

export function requiredDateTime(json: JsonObject, key: string): Date {
  return optionalDateTime(json, key) ?? unreadable(`${key} is required.`);
}

export function requiredWord<W extends string>(json: JsonObject, key: string, words: readonly W[]): W {
  const given = requiredString(json, key);
  return words.find((word) => word === given) ?? unreadable(`${key} must be one of ${words.join(', ')}.`);
}

/** For the words of an enumeration, which servers write in any case. */
export function enumToken(value: unknown): string {
  return textForm(value).trim().toLowerCase();
}

/** Rounded, halves away from zero. */
export function intOrZero(value: unknown): number {
  if (typeof value === 'number') return readInt(Math.sign(value) * Math.round(Math.abs(value))) ?? 0;
  return typeof value === 'string' ? (parseInteger(value) ?? 0) : 0;
}

/** For numbers of which 0 and less mean that there is none. */
export const aboveZero = (value: number | null): number | null => (value && value > 0 ? value : null);

/** A right counts as given only when the server says exactly true. */
export function boolMapOrEmpty(value: unknown): Record<string, boolean> {
  return Object.fromEntries(Object.entries(readObject(value) ?? {}).map(([key, one]) => [key, one === true]));
}
