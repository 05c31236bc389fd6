import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readInt, readList, readObject } from '../src/host/readers.ts';
import { buildApp } from './buildApp.ts';
import { chromiumPath } from './chromium.ts';
import { messageOf } from './commands.ts';
import { nginxFolder } from './nginx.ts';
import { voiceWorkerPath } from './voiceWorker.ts';

/** Each answers with its exit code; the first that fails is the last to run. */
const steps: [heading: string, run: () => number | Promise<number>][] = [
  ['What the tests need', prepare],
  ['Format and lint', () => run('biome', 'check', '--error-on-warnings', '.')],
  ['Layers', () => run('node', 'tools/checkLayers.ts')],
  ['Styles', () => run('node', 'tools/checkStyles.ts')],
  ['Types', () => run('tsc', '--noEmit')],
  ['Browser functions', () => run('node', 'tools/checkBrowser.ts')],
  ['What the app never reaches', () => run('knip', '--production', '--no-progress')],
  ['Unit tests', () => runTests('unit')],
  ['Build', () => buildApp().then(() => 0)],
  // A test with its browser and its server keeps one and a half processors busy.
  ['Browser tests', () => runTests('browser', '--maxWorkers=65%')],
];

const total = { passed: 0, failed: 0, skipped: 0 };
const repeated: string[] = [];

if (!process.stdout.isTTY) process.env.NO_COLOR = '1';

for (const [heading, runStep] of steps) {
  console.log(`\n— ${heading}`);
  const start = performance.now();
  process.exitCode = await codeOf(runStep);
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`${heading}: ${process.exitCode ? 'failed after' : 'done in'} ${seconds} s`);
  if (process.exitCode) break;
}
if (repeated.length) console.log(`\nPassed only when repeated:\n${repeated.join('\n')}`);
const skipped = total.skipped ? `, ${total.skipped} skipped` : '';
console.log(`\ntests: ${total.passed} passed, ${total.failed} failed${skipped}`);

async function codeOf(runStep: () => number | Promise<number>): Promise<number> {
  try {
    return await runStep();
  } catch (error) {
    console.error(messageOf(error));
    return 1;
  }
}

async function prepare(): Promise<number> {
  console.log(`Chromium: ${await chromiumPath()}`);
  console.log(`Voice worker: ${await voiceWorkerPath()}`);
  console.log(`nginx: ${await nginxFolder()}`);
  return 0;
}

function run(command: string, ...args: string[]): number {
  return spawnSync(command, args, { stdio: ['ignore', 'inherit', 'inherit'] }).status ?? 1;
}

function runTests(project: string, ...args: string[]): number {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-tests-'));
  try {
    const file = join(folder, 'tally.json');
    process.env.TALLY_FILE = file;
    // `minimal` shows only tests that fail, with all they wrote to the console.
    const reporters = ['--reporter=minimal', '--reporter=./tools/TallyReporter.ts'];
    const code = run('vitest', 'run', '--project', project, ...reporters, ...args);
    if (!existsSync(file)) {
      total.failed += 1;
      throw new Error('The run broke off before its end.');
    }
    const tally = readObject(JSON.parse(readFileSync(file, 'utf8')));
    total.passed += readInt(tally?.passed) ?? 0;
    // A test file that can't be loaded, or an error outside of any test, is a failure too.
    total.failed += Math.max(readInt(tally?.failed) ?? 0, code ? 1 : 0);
    total.skipped += readInt(tally?.skipped) ?? 0;
    repeated.push(...readList(tally?.repeated).map(String));
    return code;
  } finally {
    rmSync(folder, { recursive: true });
  }
}
