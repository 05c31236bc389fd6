/** For what was typed with a keyboard that writes its digits in Persian, in Arabic or at full width. */
export const plainDigits = (text: string): string =>
  text.normalize('NFKC').replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16));

/**
 * What is copied may bring marks that nobody sees. Not for names: some are written with them. The joiners belong to the
 * words of some languages.
 */
export const withoutMarks = (text: string): string => text.replace(/(?![\u200C\u200D])\p{Cf}/gu, '');

export const plainCode = (text: string): string => plainDigits(withoutMarks(text)).trim();
