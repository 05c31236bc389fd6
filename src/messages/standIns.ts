/** Keyboards leave these characters where a sticker or a picture could not be put in. */
export function withoutStandIns(text: string): string {
  return text.replace(/[\uFFFC\uFFFD]/g, '');
}

export function isNothingButStandIns(text: string): boolean {
  return text.trim() !== '' && withoutStandIns(text).trim() === '';
}
