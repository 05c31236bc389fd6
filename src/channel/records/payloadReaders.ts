import { readObject } from '../../host/readers.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';

/** In characters. Nobody reads or listens to a book here, and to compare, log or draw one stops the page. */
export const longestText = 10_000;

/** Null only where nothing was sent: an empty text says something too. A list of texts may stand in its place. */
export function optionalText(value: unknown): string | null {
  return value === null || value === undefined ? null : textForm(value).slice(0, longestText);
}

/** Whose connection something is about; empty where it doesn't say. */
export function socketIdIn(payload: unknown): string {
  const json = readObject(payload);
  return textForm(json?.socket_id ?? json?.socketId).trim();
}

/** The first of these keys that holds anything to read. */
export function firstText(json: JsonObject, keys: readonly string[]): string | null {
  for (const key of keys) {
    const text = textForm(json[key]).trim();
    if (text) return text;
  }
  return null;
}
