import { textForm } from '../network/contractReaders.ts';
import { withoutDirectionControls } from '../ui/texts/withoutDirectionControls.ts';

/** In characters. No disk takes a longer one, and to draw a name as long as a book stops the page. */
const longest = 200;

/** A file's name as its sender wrote it. The ending, which says what it is, is always there to read. */
export function fileNameFrom(value: unknown): string {
  const name = withoutDirectionControls(textForm(value));
  return name.length > longest ? `${name.slice(0, longest / 2)}…${name.slice(1 - longest / 2)}` : name;
}
