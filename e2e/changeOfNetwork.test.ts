/*
 * Sends traffic through lines that can change network or go dead, and times how soon a listener
 * hears the speaker again. Sound is measured at the listener: a reading is taken before the event,
 * and a rise above it stops the clock. The polls wait longer than the limits checked after them,
 * so a slow recovery fails on its measured time.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { Line } from './Line.ts';
import { countSound, heard, hearsMore } from './sound.ts';
import { press, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

// As behind most proxies.
const here = practice({ http2: true });

it('whoever changes from Wi-Fi to the mobile network while they talk is heard again with their next press', async () => {
  const line = await Line.open(here.server, 'amara');
  const anotherLine = await Line.open(here.server, 'jonas');
  // The listener's line loses nothing, so that gaps come from the speaker's.
  anotherLine.weather = { lost: 0, late: [5, 30] };
  const amara = await here.newWindow({ proxy: line.proxy, hasTouch: true });
  const jonas = await here.newWindow({ proxy: anotherLine.proxy });
  for (const page of [amara, jonas]) await countSound(page);
  await comeOnTheChannel(amara, here.server, 'amara');
  await comeOnTheChannel(jonas, here.server, 'jonas');
  const letGo = await hold(amara);
  await hearsMore(jonas);

  // It is over in half a second.
  const isTold = sees(amara, 'Reconnecting...');
  // The wait for the notice is already running; begun after the change, it could miss it.
  await line.changeNetwork(amara);
  await isTold;
  await sees(amara, 'Release and try again.');
  // The broken press does not pick up again: it has to end before a new one can ask for the floor.
  await letGo();
  await sees(amara, 'Nobody is speaking.');
  await sees(amara, 'Hold PTT to request the talk floor.');
  await amara.getByRole('dialog', { name: 'Reconnecting...' }).waitFor({ state: 'hidden' });

  const before = await heard(jonas);
  const pressed = performance.now();
  const letGoAgain = await hold(amara);
  await expect.poll(() => heard(jonas), { timeout: 20_000, interval: 50 }).toBeGreaterThan(before + 0.001);
  expect(performance.now() - pressed).toBeLessThan(3000);
  await letGoAgain();
  expect(await jonas.evaluate(() => window.sound.arrived())).toBeGreaterThan(0.95);
  for (const one of [line, anotherLine]) one.close();
}, 120_000);

it('a call for help from a dead spot is heard as soon as there is a line again, and no phone knocks on one that works', async () => {
  const line = await Line.open(here.server, 'amara');
  const amara = await here.newWindow({ proxy: line.proxy });
  const jonas = await here.newWindow();
  await countSound(jonas);
  await comeOnTheChannel(jonas, here.server, 'jonas');
  await comeOnTheChannel(amara, here.server, 'amara');
  await sees(amara, 'Nobody is speaking.');

  const leave = line.enterADeadSpot();
  await wait(30_000);
  await press(amara, 'SOS');
  await wait(15_000);
  // The server's list covers both pages, and 45 seconds without the other one give a page with a
  // working line time to knock if it were going to.
  expect(here.server.requests.filter(({ method }) => method === 'HEAD')).toEqual([]);
  const before = await heard(jonas);
  const left = performance.now();
  leave();
  await expect.poll(() => heard(jonas), { timeout: 40_000, interval: 50 }).toBeGreaterThan(before + 0.001);
  expect(performance.now() - left).toBeLessThan(5_000);
  line.close();
}, 180_000);
