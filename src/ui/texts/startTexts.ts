import { account } from './en/account.ts';
import { action } from './en/action.ts';
import { address } from './en/address.ts';
import { app } from './en/app.ts';
import { auth } from './en/auth.ts';
import { check } from './en/check.ts';
import { cli004 } from './en/cli004.ts';
import { entry } from './en/entry.ts';
import { exit } from './en/exit.ts';
import { gate } from './en/gate.ts';
import { guest } from './en/guest.ts';
import { join } from './en/join.ts';
import { locked } from './en/locked.ts';
import { maintenance } from './en/maintenance.ts';
import { notice } from './en/notice.ts';
import { password } from './en/password.ts';
import { permission } from './en/permission.ts';
import { restriction } from './en/restriction.ts';
import { security } from './en/security.ts';
import { signedIn } from './en/signedIn.ts';
import { signedOut } from './en/signedOut.ts';
import { signIn } from './en/signIn.ts';
import { signOut } from './en/signOut.ts';
import { update } from './en/update.ts';
import { waiting } from './en/waiting.ts';

/** The texts of every page that shows before the home screen, and of the notifications. */
export const startTexts = {
  account,
  action,
  address,
  app,
  auth,
  check,
  cli004,
  entry,
  exit,
  gate,
  guest,
  join,
  locked,
  maintenance,
  notice,
  password,
  permission,
  restriction,
  security,
  signIn,
  signOut,
  signedIn,
  signedOut,
  update,
  waiting,
  loading: 'Loading...',
} as const;
