/*
 * Gathers the server's subjects into one list whose order carries meaning. A new subject belongs
 * below those whose starting data it reads: `profile` can rely on `organisation` and `account`,
 * but not on `channels`. Moving an entry up can therefore take away data that it needs, even
 * though the list still passes the type check.
 */
import { account } from './account/subject.ts';
import { calls } from './calls/subject.ts';
import { channels } from './channels/subject.ts';
import { chat } from './chat/subject.ts';
import { finder } from './finder/subject.ts';
import { invites } from './invites/subject.ts';
import { maker } from './maker/subject.ts';
import { map } from './map/subject.ts';
import { notices } from './notices/subject.ts';
import { organisation } from './organisation/subject.ts';
import { people } from './people/subject.ts';
import { profile } from './profile/subject.ts';
import { reports } from './reports/subject.ts';
import type { Subject } from './Subject.ts';
import { speech } from './speech/subject.ts';
import { support } from './support/subject.ts';
import { tiles } from './tiles/subject.ts';
import { voice } from './voice/subject.ts';
import { wake } from './wake/subject.ts';

export const subjects: readonly Subject[] = [
  // Each may build its starting data on that of those above it.
  organisation,
  account,
  profile,
  channels,
  voice,
  wake,
  chat,
  people,
  calls,
  invites,
  map,
  finder,
  notices,
  speech,
  reports,
  support,
  maker,
  tiles,
];
