const rightToLeftFirst = /^[^A-Za-z]*?[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/;

/** A text runs the way of its first letter, whatever the language of the app. */
export function chatTextDirection(text: string): 'ltr' | 'rtl' {
  return rightToLeftFirst.test(text) ? 'rtl' : 'ltr';
}
