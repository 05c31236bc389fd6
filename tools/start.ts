import { type ChildProcess, spawn } from 'node:child_process';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { peopleToTry } from '../server/organisation.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { appFolder, buildApp } from './buildApp.ts';
import { chromiumPath, practiceFlags } from './chromium.ts';
import { giveUp, messageOf } from './commands.ts';
import { voiceWorkerPath } from './voiceWorker.ts';

const { values } = parseArgs({ options: { people: { type: 'string', default: '1' } } });

await voiceWorkerPath().catch(giveUp);
await buildApp().catch(giveUp);
const server = await startServer();
const windows: ChildProcess[] = [];
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop);

console.log(`\nCorvane runs on ${server.origin}`);
console.log('Give it that address as its server, and sign in as one of these:');
for (const { name, signInAs, password } of peopleToTry()) {
  console.log(`  ${signInAs}, password ${password} (${name})`);
}
await openWindows(Number(values.people));
console.log('\nCtrl+C ends it.');

async function startServer(): Promise<PracticeServer> {
  try {
    return await PracticeServer.start({ appFolder });
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && error.code === 'EADDRINUSE')) throw error;
    return giveUp('Port 8443 is taken, perhaps by another "npm start": end that one first.');
  }
}

async function stop(): Promise<void> {
  for (const window of windows) window.kill();
  await server.stop();
  process.exit();
}

/** One window a person, each with a browser profile of its own: two people can't share one. */
async function openWindows(people: number): Promise<void> {
  const flagsOf = (person: number) => [
    `--app=${server.origin}`,
    `--user-data-dir=${join(import.meta.dirname, `../.practice/browser-${person}`)}`,
    '--window-size=390,844',
    `--window-position=${(person - 1) * 400},0`,
    // Without it every window begins with a warning about the flags.
    '--test-type',
    ...practiceFlags(server.identity.certificateKeyHash),
  ];
  try {
    if (!hasDisplay()) throw new Error('There is no display to open a window on.');
    const chromium = await chromiumPath();
    for (let person = 1; person <= people; person++) {
      const window = spawn(chromium, flagsOf(person), { stdio: 'ignore' });
      window.on('error', (error) => console.log(`No window could be opened: ${error.message}`));
      windows.push(window);
    }
  } catch (error) {
    console.log(`\n${messageOf(error)} This opens the app without a certificate warning:`);
    console.log(`chromium ${flagsOf(1).join(' ')}`);
  }
}

function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}
