/** For what was typed with a keyboard that writes its digits in Persian, in Arabic or at full width. */
export const plainDigits = (text: string): string =>
  text.normalize('NFKC').replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16));
