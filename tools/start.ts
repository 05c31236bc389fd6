/*
 * Builds the app, starts a practice server for it and opens a Chromium window for each person,
 * with the sign-in form filled in. The steps run strictly in order: the server is given the built
 * app, and the windows need the server's origin and certificate hash. `windows` is shared: opening
 * adds to it, the closing message counts it and `stop` empties the screen by it. If a window can't
 * be opened, the server runs on and the console says how to open one by hand.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { parseArgs } from 'node:util';
import { type BrowserContext, chromium } from 'playwright-core';
import { peopleToTry } from '../server/organisation/practiceOrganisation.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { appFolder, buildApp } from './buildApp.ts';
import { chromiumPath, practiceFlags } from './chromium.ts';
import { giveUp, messageOf } from './commands.ts';
import { voiceWorkerPath } from './voiceWorker.ts';

const { values } = parseArgs({ options: { people: { type: 'string', default: '2' } } });

await voiceWorkerPath().catch(giveUp);
await buildApp().catch(giveUp);
const server = await startServer();
const windows: BrowserContext[] = [];
// Only from here on, because `stop` uses both `server` and `windows`.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop);

console.log(`\nCorvane runs on ${server.origin}`);
console.log('These people exist:');
for (const { name, signInAs, password } of peopleToTry()) {
  console.log(`  ${signInAs}, password ${password} (${name})`);
}
// Text that is no number becomes NaN, and `1 <= NaN` is false, so no window opens.
await openWindows(Number(values.people));
console.log(`\n${whatIsOpen()} Ctrl+C ends it.`);

function whatIsOpen(): string {
  if (windows.length === 0) return 'No window was opened.';
  return windows.length === 1 ? 'One window is open.' : `${windows.length} windows are open.`;
}

async function startServer(): Promise<PracticeServer> {
  try {
    return await PracticeServer.start({ appFolder });
  } catch (error) {
    // Only a taken port gets the friendly message; any other error goes on with its stack.
    if (!(error instanceof Error && 'code' in error && error.code === 'EADDRINUSE')) throw error;
    return giveUp('Port 8443 is taken, perhaps by another "npm start": end that one first.');
  }
}

async function stop(): Promise<void> {
  // A window that fails to close must not keep the others, or the server, from being stopped.
  await Promise.all(windows.map((window) => window.close().catch(() => {})));
  await server.stop();
  process.exit();
}

/** One window a person, each with a browser profile of its own: two people can't share one. */
async function openWindows(people: number): Promise<void> {
  // On Linux, Chromium has no voices without the last one.
  const flags = [...practiceFlags(server.identity.certificateKeyHash), '--enable-speech-dispatcher'];
  const profileOf = (person: number) => join(import.meta.dirname, `../.practice/browser-${person}`);
  try {
    if (!hasDisplay()) throw new Error('There is no display to open a window on.');
    const executablePath = await chromiumPath();
    // People count from 1. Windows are 390 wide and stand 400 apart: the first at 0, the second at
    // 400, the third at 800.
    for (let person = 1; person <= people; person++) {
      newProfile(profileOf(person));
      const window = await chromium.launchPersistentContext(profileOf(person), {
        executablePath,
        headless: false,
        viewport: null,
        permissions: ['microphone'],
        args: [
          `--app=${server.origin}`,
          '--window-size=390,844',
          `--window-position=${(person - 1) * 400},0`,
          // Without it every window begins with a warning about the flags.
          '--test-type',
          ...flags,
        ],
        ignoreDefaultArgs: ['--enable-automation', '--mute-audio'],
      });
      windows.push(window);
      // Not awaited, so the next window opens meanwhile. If it fails, the form is merely left to
      // fill in by hand.
      void fillIn(window, person).catch(() => {});
    }
  } catch (error) {
    // Windows opened before the error stay open and are still counted.
    console.log(`\n${messageOf(error)} This opens the app without a certificate warning:`);
    console.log(`chromium --app=${server.origin} --user-data-dir=${profileOf(1)} ${flags.join(' ')}`);
    console.log(`Its server address is ${new URL(server.origin).host}`);
  }
}

/** The server has forgotten the last start's sessions, and so does the window. */
function newProfile(profile: string): void {
  const file = join(profile, 'Default/Preferences');
  // Has to come before the folder is made and the preferences are written, or it would delete them
  // too.
  rmSync(profile, { recursive: true, force: true });
  mkdirSync(dirname(file), { recursive: true });
  // Else the browser's question whether to save the password covers "Connect".
  writeFileSync(file, JSON.stringify({ credentials_enable_service: false }));
}

/** Whoever tries Corvane for the first time has only to press "Sign in". */
async function fillIn(window: BrowserContext, person: number): Promise<void> {
  // Undefined when more windows are asked for than there are people; such a window keeps its empty
  // form.
  const who = peopleToTry()[person - 1];
  const page = window.pages()[0];
  if (!who || !page) return;
  await page.getByLabel('Server URL').fill(new URL(server.origin).host);
  await page.getByRole('button', { name: 'Next' }).click();
  await page.getByLabel('Email').fill(who.signInAs);
  // Without `exact`, any label that merely contains "password" would match too, and Playwright
  // refuses to choose between several.
  await page.getByLabel('Password', { exact: true }).fill(who.password);
}

function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}
