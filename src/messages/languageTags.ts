import { readText } from '../host/readers.ts';

/** A BCP 47 tag with its language in lower case, or null for what is none. */
export function normaliseLanguageTag(value: unknown): string | null {
  const given = readText(value)?.trim() ?? '';
  const tag = given.replace(/^[^-]*/, (language) => language.toLowerCase());
  return tag.length <= 35 && /^[a-z]{2,3}(-[A-Za-z0-9]{2,8})*$/.test(tag) ? tag : null;
}

/** The language that a message or an alert names. Servers also write "fa_IR". */
export function messageLanguageNamed(value: unknown): string | null {
  return normaliseLanguageTag(readText(value)?.replaceAll('_', '-'));
}
