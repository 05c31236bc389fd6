import { charactersOf } from '../charactersOf.ts';
import { withoutDirectionControls } from '../texts/withoutDirectionControls.ts';

/** What stands for somebody without a picture. */
export const initialOf = (name: string): string =>
  charactersOf(withoutDirectionControls(name).trim()).containing(0)?.segment.toUpperCase() ?? '?';
