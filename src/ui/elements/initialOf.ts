/** Made at first use: that takes a slow phone a moment. */
let characters: Intl.Segmenter | undefined;

/** What stands for somebody without a picture. */
export function initialOf(name: string): string {
  characters ??= new Intl.Segmenter();
  return characters.segment(name.trim()).containing(0)?.segment.toUpperCase() ?? '?';
}
