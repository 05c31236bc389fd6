import { action } from './en/action.ts';
import { address } from './en/address.ts';
import { app } from './en/app.ts';
import { check } from './en/check.ts';
import { entry } from './en/entry.ts';
import { gate } from './en/gate.ts';
import { guest } from './en/guest.ts';
import { join } from './en/join.ts';
import { maintenance } from './en/maintenance.ts';
import { notice } from './en/notice.ts';
import { password } from './en/password.ts';
import { signedIn } from './en/signedIn.ts';
import { signedOut } from './en/signedOut.ts';
import { signIn } from './en/signIn.ts';
import { update } from './en/update.ts';
import { waiting } from './en/waiting.ts';

/** The texts of every page that shows before the home screen, and of the notifications. */
export const startTexts = {
  action,
  address,
  app,
  check,
  entry,
  gate,
  guest,
  join,
  maintenance,
  notice,
  password,
  signIn,
  signedIn,
  signedOut,
  update,
  waiting,
  loading: 'Loading...',
} as const;
