import { readObject } from '../../host/readers.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';

/** Null only where nothing was sent: an empty text says something too. */
export function optionalText(value: unknown): string | null {
  return value === null || value === undefined ? null : textForm(value);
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
