/**
 * Readers for everything that comes from outside: the host, the store, a server. They never throw; a value of
 * another type reads as null, or as an empty list.
 */

export function readText(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

/** Only a whole number that JavaScript holds exactly. */
export function readInt(value: unknown): number | null {
  return typeof value === 'number' && Number.isSafeInteger(value) ? value : null;
}

export function readBool(value: unknown): boolean | null {
  return typeof value === 'boolean' ? value : null;
}

export function readList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function readObject(value: unknown): Record<string, unknown> | null {
  return isObject(value) ? value : null;
}

/** What a JSON text holds; null for a damaged one too. */
export function readJson(text: unknown): unknown {
  try {
    return JSON.parse(readText(text) ?? 'null');
  } catch {
    return null;
  }
}

/** A whole address; `URL.parse` does the same, but only from Chromium 126 on. */
export function readUrl(text: string): URL | null {
  return URL.canParse(text) ? new URL(text) : null;
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
