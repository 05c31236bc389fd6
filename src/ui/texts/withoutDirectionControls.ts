/** They turn the letters around them, so that an address or the ending of a file name reads as another one. */
export const withoutDirectionControls = (text: string): string =>
  text.replace(/[\u202a-\u202e\u2066-\u2069]/g, '');
