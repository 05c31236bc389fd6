import { account } from '../account/start.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { alerts } from '../alerts/start.ts';
import { calls } from '../calls/start.ts';
import { channel } from '../channel/start.ts';
import { chat } from '../chat/start.ts';
import { conversation } from '../conversation/start.ts';
import { diagnostics } from '../diagnostics/start.ts';
import { headset } from '../headset/start.ts';
import { home } from '../home/start.ts';
import { keys } from '../keys/start.ts';
import { media } from '../media/start.ts';
import { notices } from '../notices/start.ts';
import { people } from '../people/start.ts';
import { places } from '../places/start.ts';
import { reporting } from '../reporting/start.ts';
import { speech } from '../speech/start.ts';
import { talk } from '../talk/start.ts';
import { voice } from '../voice/start.ts';
import { app } from './start.ts';

/** Every subject that has something to start or to forget, the lowest first. The first page does without them. */
export const subjects: Readonly<Record<string, SubjectStart>> = {
  account,
  reporting,
  voice,
  channel,
  diagnostics,
  media,
  places,
  chat,
  speech,
  calls,
  people,
  notices,
  alerts,
  conversation,
  talk,
  keys,
  headset,
  home,
  app,
};
