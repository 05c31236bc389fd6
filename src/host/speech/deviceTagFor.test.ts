/*
 * Runs both lookups over one table of wanted and offered tags.
 */
import { expect, it } from 'vitest';
import { closestDeviceTagFor, deviceTagFor } from './deviceTagFor.ts';

// For en-AU, en-US wins as the preferred tag. Where it is lacking, the first in sorted order does:
// en-GB before en-IN.
it.each([
  ['en_gb', ['en-US', 'en-GB'], 'en-GB', null],
  ['en-AU', ['en-GB', 'en-US'], 'en-US', null],
  ['en-AU', ['en-IN', 'en-GB'], 'en-GB', null],
  ['fa', ['ar-SA', 'fan'], null, null],
  ['nb-NO', ['nn-NO', 'no-NO'], null, 'no-NO'],
  ['yi', ['iw-IL'], null, 'iw-IL'],
  [' ', [''], null, null],
])('reads %j among %j', (wanted, tags, same, closest) => {
  expect([deviceTagFor(wanted, tags), closestDeviceTagFor(wanted, tags)]).toEqual([same, closest]);
});
