/*
 * Gathers the English areas of the signed-in app and enters them in the text table when the module
 * runs. The pages before the home screen have theirs in startTexts, which keeps this larger set
 * out of their way. The areas of the two objects do not overlap, so neither overwrites the other.
 */
import { aboutYou } from './en/aboutYou.ts';
import { account } from './en/account.ts';
import { audio } from './en/audio.ts';
import { auth } from './en/auth.ts';
import { call } from './en/call.ts';
import { capability } from './en/capability.ts';
import { channel } from './en/channel.ts';
import { chat } from './en/chat.ts';
import { connectedApps } from './en/connectedApps.ts';
import { desktop } from './en/desktop.ts';
import { emergency } from './en/emergency.ts';
import { exit } from './en/exit.ts';
import { externalModules } from './en/externalModules.ts';
import { guestVisit } from './en/guestVisit.ts';
import { home } from './en/home.ts';
import { hotkeys } from './en/hotkeys.ts';
import { livedebug } from './en/livedebug.ts';
import { locked } from './en/locked.ts';
import { lockPanel } from './en/lockPanel.ts';
import { me } from './en/me.ts';
import { oneVoice } from './en/oneVoice.ts';
import { permission } from './en/permission.ts';
import { pictures } from './en/pictures.ts';
import { privacy } from './en/privacy.ts';
import { profile } from './en/profile.ts';
import { ptt } from './en/ptt.ts';
import { reach } from './en/reach.ts';
import { reports } from './en/reports.ts';
import { restriction } from './en/restriction.ts';
import { settings } from './en/settings.ts';
import { signOut } from './en/signOut.ts';
import { sos } from './en/sos.ts';
import { tts } from './en/tts.ts';
import { addTexts } from './textTable.ts';

/** The texts from the home screen on. The signed-in part of the app brings them by importing this file. */
export const homeTexts = {
  aboutYou,
  account,
  audio,
  auth,
  call,
  capability,
  channel,
  chat,
  connectedApps,
  desktop,
  emergency,
  exit,
  externalModules,
  guestVisit,
  home,
  hotkeys,
  livedebug,
  lockPanel,
  locked,
  me,
  oneVoice,
  permission,
  pictures,
  privacy,
  profile,
  ptt,
  reach,
  reports,
  restriction,
  settings,
  signOut,
  sos,
  tts,
} as const;

// Adds to the English table and leaves what is already in it. These texts also serve as the
// fallback for other languages, so before this line has run, a key with no translation gives
// undefined.
addTexts('en', homeTexts);
