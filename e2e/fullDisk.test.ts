/*
 * Runs the app in a browser whose profile lies on a small disk in memory, fills that disk to the
 * last block, and checks that talks, an SOS and a change of user survive it. The tests share one
 * server and one `device`, and each starts from an emptied profile. Without the right to mount,
 * both are skipped.
 */
import { execFileSync } from 'node:child_process';
import { closeSync, mkdtempSync, openSync, rmSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PracticeServer } from '../server/PracticeServer.ts';
import { headlessChromium } from '../tools/chromium.ts';
import { countSound, sendsMore } from './sound.ts';
import { eventually, isIn, press, sees, signIn, signOut } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { comeOnTheChannel, hold, sosIsOn, talkButton } from './talking.ts';

/** On a smaller disk, the browser gives an origin no second bucket. */
const size = '700m';

const needsRoot = 'Only root may mount a disk that can be filled.';
const folder = mkdtempSync(join(tmpdir(), 'corvane-full-'));
/**
 * Runs while the file loads, after `folder` exists, because that is where the disk is mounted.
 */
const canMakeADisk = makesADisk();
let server: PracticeServer;
let device: BrowserContext | undefined;

/** Only root may, and not in every container. */
function makesADisk(): boolean {
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${size}`, 'tmpfs', folder], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
}

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
});
// The browser has to be closed before its disk goes. The lazy unmount detaches the folder even if
// something still holds a file there, and only then can the folder be removed.
afterAll(async () => {
  await device?.close();
  await server.stop();
  if (canMakeADisk) execFileSync('umount', ['--lazy', folder]);
  rmSync(folder, { recursive: true, force: true });
});

/** A device with room, and nothing of the last one. */
async function aNewDevice(): Promise<Page> {
  // Closed first, since the browser still has files open in the profile that is deleted next. The
  // filler goes too, which gives the disk its room back.
  await device?.close();
  for (const name of ['device', 'filler']) rmSync(join(folder, name), { recursive: true, force: true });
  return openTheBrowser();
}

/** Whatever room the browser leaves while it is closed is taken by something else. */
async function openTheAppAgain(): Promise<Page> {
  await device?.close();
  fillTheDisk();
  const page = await openTheBrowser();
  await page.goto(server.origin);
  return page;
}

async function openTheBrowser(): Promise<Page> {
  device = await chromium.launchPersistentContext(join(folder, 'device'), {
    ...(await headlessChromium(server.identity.certificateKeyHash)),
    permissions: ['microphone'],
    serviceWorkers: 'block',
  });
  const page = await device.newPage();
  await countSound(page);
  return page;
}

/**
 * Appends to what an earlier call wrote, so it can be called again to take up room freed since.
 * Blocks of 1 MiB (1 << 20) fill most of it quickly, and blocks of 4 KiB (1 << 12) then take the
 * rest. Each round ends at a short write or at the error of a full disk.
 */
function fillTheDisk(): void {
  const filler = openSync(join(folder, 'filler'), 'a');
  for (const length of [1 << 20, 1 << 12]) {
    const bytes = Buffer.alloc(length, 1);
    try {
      while (writeSync(filler, bytes) === length);
    } catch {
      // It is full.
    }
  }
  closeSync(filler);
}

const alerts = () => [...server.signaling.roomFor('11').alerts.values()].map(({ name }) => name);
const says = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor({ timeout: 40_000 });
const isCountingOnTheDisk = async (page: Page) =>
  Object.keys(await storedBy(page)).some((name) => name.startsWith('plain/sos_countdown_active'));
const hasAReserve = (page: Page) =>
  page.evaluate(async () => {
    const { storageBuckets } = navigator as unknown as { storageBuckets: { keys(): Promise<string[]> } };
    return (await storageBuckets.keys()).includes('reserve_4');
  });

it('a device whose disk fills up carries a talk, an SOS over each end of its browser, and a change of people', async ({
  skip,
}) => {
  skip(!canMakeADisk, needsRoot);
  let page = await aNewDevice();
  await comeOnTheChannel(page, server, 'amara');
  // The reserve has to be there before the disk is filled, as afterwards there would be no room to
  // make it.
  await eventually(() => hasAReserve(page)).toBe(true);
  fillTheDisk();
  const letGo = await hold(page);
  await sendsMore(page);
  await letGo();
  await press(page, 'Quick controls');
  await press(page, 'SOS');
  await page.getByRole('timer').waitFor();
  // The first write on a full disk takes a moment: room has to be made for it.
  await eventually(() => isCountingOnTheDisk(page)).toBe(true);
  page = await openTheAppAgain();
  await sosIsOn(page);
  // One entry, not two: the SOS that went on after the restart must not be listed a second time.
  expect(alerts()).toEqual(['Amara Okafor']);

  page = await openTheAppAgain();
  // In a browser, no microphone opens by itself for one that was out.
  await says(page, 'Your SOS has stopped');
  await press(page, 'Try again');
  await sosIsOn(page);
  await press(page, 'End SOS');
  await talkButton(page).waitFor();
  await eventually(alerts).toEqual([]);

  await signOut(page);
  await signIn(page, 'jonas');
  await isIn(page, 'Jonas Lindqvist');
  // Opened once more, to show that the change of people was really stored on the full disk and not
  // just kept in memory.
  page = await openTheAppAgain();
  await isIn(page, 'Jonas Lindqvist');
}, 180_000);

it('who starts on a full disk without a reserve reads what to do, and the app goes on by itself', async ({
  skip,
}) => {
  skip(!canMakeADisk, needsRoot);
  let page = await aNewDevice();
  await page.goto(server.origin);
  await page.getByLabel('Server URL').waitFor();
  // Here the disk is filled after the browser has started, unlike in `openTheAppAgain`, so the
  // browser's own start still finds room.
  await device?.close();
  page = await openTheBrowser();
  fillTheDisk();
  await page.goto(server.origin);
  await sees(page, 'This device is full');
  // Nothing reloads the page after this: the app has to notice the free room by itself.
  rmSync(join(folder, 'filler'));
  await page.getByLabel('Server URL').waitFor();
}, 120_000);
