/** Not of type "email": some servers know their people by a short name, and the page says itself what is wrong. */
export const emailInput = {
  autoCapitalize: 'none',
  autoComplete: 'username',
  autoCorrect: 'off',
  inputMode: 'email',
  spellCheck: false,
} as const;
