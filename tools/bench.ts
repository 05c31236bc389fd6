/*
 * Runs the benchmark groups named on the command line, or all of them when none is named, and
 * prints a line for each measurement. Names are checked before anything is built, and the groups
 * then run one after another.
 */
import { PracticeServer } from '../server/PracticeServer.ts';
import { groups } from './bench/groups.ts';
import { lineOf } from './bench/Measurement.ts';
import { appFolder, buildApp } from './buildApp.ts';
import { headlessChromium } from './chromium.ts';
import { voiceWorkerPath } from './voiceWorker.ts';

const wanted = process.argv.slice(2);
const names = groups.map(({ name }) => name);
const unknown = wanted.find((name) => !names.includes(name));
if (unknown !== undefined) {
  console.error(`There is no group "${unknown}". The groups are: ${names.join(', ')}.`);
  process.exit(1);
}

// Built while the first page waits, the program for the voice would come too late for it.
await Promise.all([voiceWorkerPath(), buildApp()]);
for (const { name, measure } of groups) {
  if (wanted.length > 0 && !wanted.includes(name)) continue;
  const server = await PracticeServer.start({ port: 0, appFolder });
  try {
    const options = await headlessChromium(server.identity.certificateKeyHash);
    for (const one of await measure(server, options)) console.log(lineOf(one));
  } finally {
    // Runs after a failure too. The error still ends the run, so later groups go unmeasured.
    await server.stop();
  }
}
