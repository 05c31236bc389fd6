/** In the language of the voice, as far as there is one. */
export const testPhrase = (tag: string | null, inEnglish: string): string =>
  tag?.toLowerCase().startsWith('fa') ? 'سلام. تست صدای برنامه آماده است.' : inEnglish;
