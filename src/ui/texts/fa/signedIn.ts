/**
 * Confirms a saved password in Persian, as signedIn.passwordSaved.
 */
export const signedIn = {
  passwordSaved: 'گذرواژه ذخیره شد',
} as const;
