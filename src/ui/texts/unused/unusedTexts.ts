import { account } from './account.ts';
import { auth } from './auth.ts';
import { channel } from './channel.ts';
import { cli001 } from './cli001.ts';
import { cli003 } from './cli003.ts';
import { cli004 } from './cli004.ts';
import { cli006 } from './cli006.ts';
import { cli007 } from './cli007.ts';
import { cli010 } from './cli010.ts';
import { cli011 } from './cli011.ts';
import { cli017 } from './cli017.ts';
import { desktop } from './desktop.ts';
import { emergency } from './emergency.ts';
import { hotkeys } from './hotkeys.ts';
import { livedebug } from './livedebug.ts';
import { map } from './map.ts';
import { me } from './me.ts';
import { notice } from './notice.ts';
import { ptt } from './ptt.ts';
import { reach } from './reach.ts';
import { reports } from './reports.ts';
import { security } from './security.ts';
import { settings } from './settings.ts';
import { tts } from './tts.ts';

/** English texts that no screen of this build reads, for those that will. Nothing loads them. */
export const unusedTexts = {
  account,
  auth,
  channel,
  cli001,
  cli003,
  cli004,
  cli006,
  cli007,
  cli010,
  cli011,
  cli017,
  desktop,
  emergency,
  hotkeys,
  livedebug,
  map,
  me,
  notice,
  ptt,
  reach,
  reports,
  security,
  settings,
  tts,
} as const;
