/*
 * Gathers the Persian areas into one object and enters them in the text table as soon as the
 * module runs. speakTheAppsLanguage imports it on demand and waits for it, so the texts are in
 * place before the page's language and direction are set. One pack covers what English splits
 * between startTexts and homeTexts. A new area needs both its import and its entry in the object;
 * otherwise its keys are missing here, findText falls back to English and everyText.test.ts lists
 * them.
 */
import { addTexts } from '../textTable.ts';
import { aboutYou } from './aboutYou.ts';
import { account } from './account.ts';
import { action } from './action.ts';
import { address } from './address.ts';
import { app } from './app.ts';
import { audio } from './audio.ts';
import { auth } from './auth.ts';
import { call } from './call.ts';
import { capability } from './capability.ts';
import { channel } from './channel.ts';
import { chat } from './chat.ts';
import { check } from './check.ts';
import { connectedApps } from './connectedApps.ts';
import { desktop } from './desktop.ts';
import { emergency } from './emergency.ts';
import { entry } from './entry.ts';
import { exit } from './exit.ts';
import { externalModules } from './externalModules.ts';
import { gate } from './gate.ts';
import { guest } from './guest.ts';
import { guestVisit } from './guestVisit.ts';
import { home } from './home.ts';
import { hotkeys } from './hotkeys.ts';
import { join } from './join.ts';
import { livedebug } from './livedebug.ts';
import { locked } from './locked.ts';
import { lockPanel } from './lockPanel.ts';
import { maintenance } from './maintenance.ts';
import { me } from './me.ts';
import { notice } from './notice.ts';
import { oneVoice } from './oneVoice.ts';
import { password } from './password.ts';
import { permission } from './permission.ts';
import { pictures } from './pictures.ts';
import { privacy } from './privacy.ts';
import { profile } from './profile.ts';
import { ptt } from './ptt.ts';
import { reach } from './reach.ts';
import { reports } from './reports.ts';
import { restriction } from './restriction.ts';
import { settings } from './settings.ts';
import { signedIn } from './signedIn.ts';
import { signedOut } from './signedOut.ts';
import { signIn } from './signIn.ts';
import { signOut } from './signOut.ts';
import { sos } from './sos.ts';
import { tts } from './tts.ts';
import { update } from './update.ts';
import { waiting } from './waiting.ts';

/** The whole app in Persian. Loaded only where that is its language. */
export const persianTexts = {
  aboutYou,
  account,
  action,
  address,
  app,
  audio,
  auth,
  call,
  capability,
  channel,
  chat,
  check,
  connectedApps,
  desktop,
  emergency,
  entry,
  exit,
  externalModules,
  gate,
  guest,
  guestVisit,
  home,
  hotkeys,
  join,
  livedebug,
  lockPanel,
  locked,
  maintenance,
  me,
  notice,
  oneVoice,
  password,
  permission,
  pictures,
  privacy,
  profile,
  ptt,
  reach,
  reports,
  restriction,
  settings,
  signIn,
  signOut,
  signedIn,
  signedOut,
  sos,
  tts,
  update,
  waiting,
  loading: 'در حال بارگذاری...',
} as const;

// Runs once, when the module is first loaded; importing it again adds nothing. The name 'fa' has
// to be the same as the key in packs and the language that findText is asked for.
addTexts('fa', persianTexts);
