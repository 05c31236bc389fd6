/*
 * Binds each group name that the command line accepts to the function that measures it. The runner
 * in `bench.ts` walks the list from top to bottom, so the order of arguments has no effect: `map
 * start` still runs `start` first.
 */
import type { LaunchOptions } from 'playwright-core';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import type { Measurement } from './Measurement.ts';
import { measureCalling } from './measureCalling.ts';
import { measureChat } from './measureChat.ts';
import { measureColdStarts } from './measureColdStarts.ts';
import { measureIdleMinutes } from './measureIdleMinutes.ts';
import { measureLargeOrganisation } from './measureLargeOrganisation.ts';
import { measureMap } from './measureMap.ts';
import { measureMedia } from './measureMedia.ts';
import { measureSignedInStarts } from './measureSignedInStarts.ts';
import {
  measureTalking,
  measureTalkingBesideTheChat,
  measureTalkingInACrowd,
  measureTalkingWhileSupportWatches,
} from './measureTalking.ts';
import { measureWeakNetworks } from './measureWeakNetworks.ts';

/**
 * The server is started just before `measure` and stopped once it settles, so a group may change
 * its data without touching the next one. The measurements are printed after the promise resolves;
 * a group that throws prints none of them, even those it had finished.
 */
interface Group {
  /** `npm run bench -- NAME` runs this one alone. */
  name: string;
  /** The server is the group's own, with its starting data. */
  measure(server: PracticeServer, options: LaunchOptions): Promise<Measurement[]>;
}

/** Everything that is measured, in the order in which it runs. */
export const groups: Group[] = [
  { name: 'start', measure: measureColdStarts },
  { name: 'signedIn', measure: measureSignedInStarts },
  { name: 'talk', measure: measureTalking },
  { name: 'crowd', measure: measureTalkingInACrowd },
  { name: 'beside', measure: measureTalkingBesideTheChat },
  { name: 'support', measure: measureTalkingWhileSupportWatches },
  { name: 'call', measure: measureCalling },
  { name: 'chat', measure: measureChat },
  { name: 'large', measure: measureLargeOrganisation },
  { name: 'media', measure: measureMedia },
  { name: 'map', measure: measureMap },
  { name: 'network', measure: measureWeakNetworks },
  { name: 'idle', measure: measureIdleMinutes },
];
