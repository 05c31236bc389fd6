import { charactersOf } from '../charactersOf.ts';

/** What stands for somebody without a picture. */
export const initialOf = (name: string): string =>
  charactersOf(name.trim()).containing(0)?.segment.toUpperCase() ?? '?';
