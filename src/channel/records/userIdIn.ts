import { readInt } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';

/** Some servers write "user-42" for person 42. */
export function userIdIn(value: unknown): number | null {
  const digits = /\d+$/.exec(textForm(value).trim())?.[0];
  return readInt(Number(digits)) || null;
}
