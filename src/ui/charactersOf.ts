let segmenter: Intl.Segmenter | undefined;

/** As people count them: an emoji or an accented letter is one. */
export function charactersOf(text: string): Intl.Segments {
  // Made at first use: that takes a slow phone a moment.
  segmenter ??= new Intl.Segmenter();
  return segmenter.segment(text);
}
