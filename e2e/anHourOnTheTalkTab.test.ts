import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { objectsInMemory } from '../tools/bench/objectsInMemory.ts';
import { fastClock, minutes } from './fastClock.ts';
import { eventually } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';

const here = practice();

/** What the app asks for by itself, and every how many seconds. Some of it has several reasons. */
const paces: Readonly<Record<string, readonly number[]>> = {
  'ptt-link-quality': [5],
  'ptt-sync-state': [20],
  // Whether somebody calls, and whether the session still holds.
  '/calls/incoming': [3, 15],
  '/channel-invites/incoming': [10],
  '/channel-invites/sent': [10],
  '/chat/unread': [8],
  // Of the channel, of the team and of the branch.
  '/chat/history': [10, 10, 10],
  '/chat/conversations': [10],
  '/channels/sync': [30],
  '/presence/here': [30],
  // From a device that lies still.
  '/telemetry/location': [120],
  // The session lasts an hour and is renewed in time. The new one brings its settings and is reported.
  '/session/refresh': [3600],
  '/config': [3600],
  '/reports/audit-events': [3600],
};

it('asks the server no more than it should, and keeps nothing of it', async () => {
  const { server } = here;
  const page = await here.newWindow({
    permissions: ['microphone', 'geolocation'],
    geolocation: { latitude: 54.5, longitude: -3.2 },
  });
  const asked = countWhatIsAsked(page);
  // The quality of a connection is told only where somebody else is.
  const colleague = await MemberInTest.join(server, 'jonas');
  await colleague.speak();
  server.signaling.allowSilence(120 * minutes);
  await page.clock.install();
  await comeOnTheChannel(page, server, 'amara');
  await eventually(() => asked.has('ptt-link-quality')).toBe(true);

  const pass = await fastClock(page);
  asked.clear();
  await pass(10 * minutes);
  const before = await kindsInMemory(page);
  await pass(50 * minutes);
  const after = await kindsInMemory(page);
  colleague.socket.disconnect();

  const wrong = [...new Set([...asked.keys(), ...Object.keys(paces)])].flatMap((name) => {
    const times = asked.get(name) ?? 0;
    const most = (paces[name] ?? []).reduce((sum, every) => sum + 3600 / every, 0);
    // A pause begins with the answer, and on a busy machine one answer takes several steps of the clock.
    return times > most + 1 || times < most / 4 ? [`${name}: ${times} times, not ${most}`] : [];
  });
  const grown = [...after].flatMap(([kind, count]) => {
    const more = count - (before.get(kind) ?? 0);
    return more > 100 ? [`${kind}: ${more} more`] : [];
  });
  expect({ wrong, grown }).toEqual({ wrong: [], grown: [] });
}, 300_000);

/** Requests by their path, and what is asked of the voice service by its event. */
function countWhatIsAsked(page: Page): Map<string, number> {
  const asked = new Map<string, number>();
  const count = (name: string) => asked.set(name, (asked.get(name) ?? 0) + 1);
  page.on('request', (request) => count(new URL(request.url()).pathname.replace('/api/customer/v1', '')));
  page.on('websocket', (socket) => {
    count('a connection to the voice service');
    socket.on('framesent', ({ payload }) => {
      const [, event] = /^\d+\["([^"]+)"/.exec(String(payload)) ?? [];
      if (event) count(event);
    });
  });
  return asked;
}

/** How many objects of each kind the page keeps. */
async function kindsInMemory(page: Page): Promise<Map<string, number>> {
  // The disk has a clock of its own, and hours of writes may wait for it.
  await wait(3_000);
  const kinds = new Map<string, number>();
  for (const { type, name } of await objectsInMemory(page)) {
    const kind = ['object', 'closure', 'native'].includes(type) ? name.replace(/ \/ scope .*/, '') : type;
    // The first two belong to whoever looks on from outside, as this test does.
    if (/^blink::(NetworkResourcesData|XHRReplayData)|^system \/ (?!Context)/.test(kind)) continue;
    // So does what was logged, and on this clock each write to the disk seems slow.
    if (type === 'string' && name.startsWith('CorvaneStore ')) continue;
    kinds.set(kind, (kinds.get(kind) ?? 0) + 1);
  }
  return kinds;
}
