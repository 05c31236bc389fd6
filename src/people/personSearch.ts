/**
 * Tells of each person whether they are meant by what was typed: by one of the texts, or by their handle, which may be
 * typed with its at sign. In any letter case.
 */
export function personSearch(typed: string): (handle: string, ...texts: string[]) => boolean {
  const wanted = typed.trim().toLowerCase();
  const wantedHandle = wanted.replace(/^@/, '');
  return (handle, ...texts) =>
    texts.some((text) => text.toLowerCase().includes(wanted)) ||
    (handle !== '' && handle.toLowerCase().includes(wantedHandle));
}
