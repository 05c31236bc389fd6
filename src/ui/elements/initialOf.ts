const characters = new Intl.Segmenter();

/** What stands for somebody without a picture. */
export function initialOf(name: string): string {
  return characters.segment(name.trim()).containing(0)?.segment.toUpperCase() ?? '?';
}
