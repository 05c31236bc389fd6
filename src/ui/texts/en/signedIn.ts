/**
 * Confirms a saved password in English, under the key signedIn.passwordSaved.
 */
export const signedIn = {
  passwordSaved: 'Password saved',
} as const;
