/*
 * Finds what is wrong with a sign-in form before it is sent, with one check per form. The answer
 * holds a translated message under the name of each field at fault, so an empty object means
 * nothing was found. The two forms that set a password share one check.
 */
import { ServerAddress } from '../../network/ServerAddress.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { FieldProblems, SignInFields } from './SignInState.ts';

const shortestPassword = 10;

/** What can be told to be wrong before anything is sent. */
export const fieldProblems = {
  address({ address }: SignInFields): FieldProblems {
    const problem = ServerAddress.problemWith(address, { text: t, format: t });
    return problem ? { address: problem } : {};
  },

  // Only a missing password counts here: the minimum length is for new ones.
  signIn: ({ email, password }: SignInFields): FieldProblems => ({
    ...(!email.trim() && { email: t('signIn.enterEmail') }),
    ...(!password && { password: t('signIn.enterPassword') }),
  }),

  activate: (fields: SignInFields): FieldProblems => ({
    ...(!fields.activationCode.trim() && { activationCode: t('signIn.enterTheCode') }),
    ...ofANewAccount(fields),
  }),

  join: (fields: SignInFields): FieldProblems => ({
    ...(!fields.name.trim() && { name: t('join.enterName') }),
    ...ofANewAccount(fields),
  }),

  guest: ({ name, guestCode }: SignInFields, needsCode: boolean): FieldProblems => ({
    ...(!name.trim() && { name: t('guest.enterName') }),
    ...(needsCode && !guestCode.trim() && { guestCode: t('guest.enterCode') }),
  }),
};

/**
 * Spaces around the email are ignored, so " a@b " passes while "a@b@c" does not. The password is
 * measured as typed: nine characters fail, ten pass.
 */
function ofANewAccount({ email, newPassword }: SignInFields): FieldProblems {
  const typed = email.trim();
  return {
    ...(!/^[^\s@]+@[^\s@]+$/.test(typed) && {
      email: t(typed ? 'signIn.enterValidEmail' : 'signIn.enterEmail'),
    }),
    ...(newPassword.length < shortestPassword && { newPassword: t('join.passwordTooShort') }),
  };
}
