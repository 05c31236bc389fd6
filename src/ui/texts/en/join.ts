/**
 * Wording for asking to join a branch and for the reasons it is not possible. The 10 characters in
 * `passwordTooShort` are part of the text, so the check and this number must change together.
 * `sent` says approval is still to come: sending a request does not yet let anybody sign in.
 */
export const join = {
  fromWorkplace:
    'Your workplace decides who gets an account here. Ask your manager for yours, then sign in with it.',
  tab: 'Ask to join',
  tabShort: 'Join',
  name: 'Your name',
  enterName: 'Enter your name.',
  passwordTooShort: 'Choose a password of at least 10 characters.',
  whatHappens: 'Your manager reads your request. Once they approve it, you can sign in.',
  send: 'Send request',
  sent: 'Request sent. Once the manager approves your device you can sign in with your email and the password you chose.',
  closedTitle: 'Not taking new members',
  fullTitle: 'This branch is full',
  refusedTitle: 'Your request was not sent',
  goToSignIn: 'Go to sign-in',
  fromWorkplaceTitle: 'Your account comes from your workplace',
} as const;
