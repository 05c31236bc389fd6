import { aboutYou } from './en/aboutYou.ts';
import { audio } from './en/audio.ts';
import { call } from './en/call.ts';
import { capability } from './en/capability.ts';
import { channel } from './en/channel.ts';
import { chat } from './en/chat.ts';
import { connectedApps } from './en/connectedApps.ts';
import { desktop } from './en/desktop.ts';
import { emergency } from './en/emergency.ts';
import { externalModules } from './en/externalModules.ts';
import { guestVisit } from './en/guestVisit.ts';
import { home } from './en/home.ts';
import { hotkeys } from './en/hotkeys.ts';
import { livedebug } from './en/livedebug.ts';
import { lockPanel } from './en/lockPanel.ts';
import { me } from './en/me.ts';
import { oneVoice } from './en/oneVoice.ts';
import { pictures } from './en/pictures.ts';
import { privacy } from './en/privacy.ts';
import { profile } from './en/profile.ts';
import { ptt } from './en/ptt.ts';
import { reach } from './en/reach.ts';
import { reports } from './en/reports.ts';
import { settings } from './en/settings.ts';
import { sos } from './en/sos.ts';
import { tts } from './en/tts.ts';
import { addTexts } from './textTable.ts';

/** The texts from the home screen on. The signed-in part of the app brings them by importing this file. */
export const homeTexts = {
  aboutYou,
  audio,
  call,
  capability,
  channel,
  chat,
  connectedApps,
  desktop,
  emergency,
  externalModules,
  guestVisit,
  home,
  hotkeys,
  livedebug,
  lockPanel,
  me,
  oneVoice,
  pictures,
  privacy,
  profile,
  ptt,
  reach,
  reports,
  settings,
  sos,
  tts,
} as const;

addTexts('en', homeTexts);
