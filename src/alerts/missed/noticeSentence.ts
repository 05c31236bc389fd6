import { bodyRepeatsTitle } from '../../notices/bodyRepeatsTitle.ts';

/** A notice as it is heard: its title is not said twice. */
export function noticeSentence(title: string, body: string): string {
  const [heading, words] = [title.trim(), body.trim()];
  if (!words) return heading;
  return bodyRepeatsTitle(heading, words) ? words : `${heading}: ${words}`;
}
