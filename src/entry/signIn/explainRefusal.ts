/*
 * Turns a failure into the error notice that the sign-in views show. The refusal's code is looked
 * up in a table of text keys, and whatever the table leaves open is filled from the server's title
 * and message or from the caller's circumstances. Nothing is kept between calls.
 */
import type { Failure } from '../../account/failure.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import type { SignInField, SignInNotice } from './SignInState.ts';

/**
 * Each part may be missing, and is then decided separately: an entry can replace the title and
 * still leave the server's message.
 */
interface Words {
  title?: TextKey;
  /** In place of the server's sentence. */
  message?: TextKey;
  /** Where the workplace looks after passwords and accounts. */
  atWorkplace?: TextKey;
  goOnAt?: SignInField;
}

const wrongPassword: Words = {
  title: 'password.wrongTitle',
  message: 'password.wrongHint',
  atWorkplace: 'password.wrongHintWorkplace',
  goOnAt: 'password',
};
const accountOff: Words = {
  title: 'signIn.accountOffTitle',
  message: 'signIn.accountOff',
  atWorkplace: 'signIn.accountOffWorkplace',
};
/**
 * Has no `message`, so without a workplace the server's sentence is shown under this title.
 */
const deviceRejected: Words = {
  title: 'signIn.deviceRejectedTitle',
  atWorkplace: 'signIn.deviceRejectedWorkplace',
};
const checkEmail: Words = { title: 'signIn.checkTypedTitle', goOnAt: 'email' };
const checkNewPassword: Words = { title: 'signIn.checkTypedTitle', goOnAt: 'newPassword' };
const checkAddress: Words = { title: 'signIn.checkAddressTitle' };

/**
 * Several codes may share one entry, so a change to a shared constant reaches all of them. A code
 * that is not listed gets no words of its own.
 */
const wordsFor: ReadonlyMap<string, Words> = new Map([
  ['customer_auth_invalid_credentials', wrongPassword],
  ['invalid_credentials', wrongPassword],
  ['customer_auth_too_many_attempts', { title: 'password.tooManyTitle' }],
  ['password_managed_by_system', { title: 'signIn.useWorkplacePasswordTitle' }],
  ['customer_account_disabled', accountOff],
  ['account_disabled', accountOff],
  ['user_disabled', accountOff],
  ['disabled_user', accountOff],
  ['customer_admin_rejected', deviceRejected],
  ['customer_device_rejected', deviceRejected],
  ['approval_rejected', deviceRejected],
  ['device_rejected', deviceRejected],
  ['branch_not_named', checkAddress],
  ['branch_not_found', checkAddress],
  ['branch_mismatch', checkAddress],
  ['activation_code_invalid', { title: 'signIn.codeWrongTitle', goOnAt: 'activationCode' }],
  ['activation_password_too_short', checkNewPassword],
  ['password_too_short', checkNewPassword],
  ['activation_email_required', checkEmail],
  ['activation_email_mismatch', checkEmail],
  ['activation_email_taken', checkEmail],
  ['customer_joining_closed', { title: 'join.closedTitle' }],
  ['customer_branch_full', { title: 'join.fullTitle' }],
  ['guest_access_closed', { message: 'guest.off' }],
  ['guest_code_required', { message: 'guest.enterCode', goOnAt: 'guestCode' }],
  ['guest_code_wrong', { goOnAt: 'guestCode' }],
]);

interface Circumstances {
  passwordsFromWorkplace: boolean;
  /** Says what came to nothing, where the refusal has no title of its own. */
  otherwise?: TextKey | undefined;
}

export function explainRefusal(
  failure: Failure,
  { passwordsFromWorkplace, otherwise }: Circumstances,
): SignInNotice {
  // Only a refusal carries a code and a title; for other failures this is null and the lookup
  // finds nothing.
  const refused = failure.kind === 'SignInRefusedFailure' ? failure : null;
  const words = wordsFor.get(refused?.code ?? '') ?? {};
  // Order of titles: the table's, the server's, `otherwise`, then a general one for refusals only.
  // Where the server has a title this stays undefined, so that the next step picks it up.
  const ownTitle =
    words.title ?? (refused?.title ? undefined : (otherwise ?? (refused && 'signIn.cannotTitle')));
  // The workplace text needs both the flag and an entry that has one; otherwise the ordinary
  // message applies, if there is one.
  const ownMessage = (passwordsFromWorkplace && words.atWorkplace) || words.message;
  const title = ownTitle ? t(ownTitle) : refused?.title;
  const message = ownMessage ? t(ownMessage) : failure.message;
  // Some sentences begin with what the title has just said.
  const repeated = title && message.startsWith(`${title}. `) ? title.length + 2 : 0;
  const isRefusal = refused !== null;
  // With nothing repeated the cut is at 0 and the message stays whole. A message that is just the
  // title and a full stop is kept too, as no space follows.
  return { kind: 'error', title, message: message.slice(repeated), goOnAt: words.goOnAt, isRefusal };
}
