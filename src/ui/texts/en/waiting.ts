/**
 * Keeps somebody informed in English while a manager has yet to approve the device; {device} and
 * {time} are filled in when shown.
 */
export const waiting = {
  title: 'This phone is waiting for approval',
  thisDevice: 'This device: {device}',
  body: 'Your sign-in was accepted. Ask your manager to approve this device. You will be signed in as soon as they do; there is nothing else to press.',
  checkingNow: 'Checking now...',
  checkingByItself: 'Checking by itself.',
  lastChecked: 'Last checked at {time}.',
  differentAccount: 'Use a different account',
  checkNow: 'Check now',
} as const;
