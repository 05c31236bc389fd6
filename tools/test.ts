import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readInt, readList, readObject } from '../src/host/readers.ts';
import { quietly } from '../src/network/quietly.ts';
import { chromiumPath } from './chromium.ts';
import { messageOf } from './commands.ts';
import { needDebianPackages } from './debianPackages.ts';
import { nginxFolder } from './nginx.ts';
import { voiceWorkerPath } from './voiceWorker.ts';

interface Outcome {
  code: number;
  printed: string;
}

type Step = [heading: string, run: () => Promise<Outcome>];

const needs: Step = ['What the tests need', prepare];
/** They run beside each other. Each by itself would leave most processors idle. */
const quick: Step[] = [
  ['Format and lint', () => run('biome', 'check', '--error-on-warnings', '.')],
  ['Layers', () => run('node', 'tools/checkLayers.ts')],
  ['Styles', () => run('node', 'tools/checkStyles.ts')],
  ['Types', () => run('tsc', '--noEmit')],
  ['What the app never reaches', () => run('knip', '--production', '--no-progress')],
  // It builds the app for what follows.
  ['Build, and what older browsers lack', () => run('node', 'tools/checkBrowser.ts')],
  ['Unit tests', () => runTests('unit', 'pipe')],
];
// One of these tests waits for a third of its time, so all processors may have one.
const browser: Step = ['Browser tests', () => runTests('browser', 'inherit', '--maxWorkers=100%')];

const total = { passed: 0, failed: 0, skipped: 0 };
const repeated: string[] = [];

process.env[process.stdout.isTTY ? 'FORCE_COLOR' : 'NO_COLOR'] = '1';

const passed = (await take(needs)) && (await take(...quick)) && (await take(browser));
process.exitCode = passed ? 0 : 1;
if (repeated.length) console.log(`\nPassed only when repeated:\n${repeated.join('\n')}`);
const skipped = total.skipped ? `, ${total.skipped} skipped` : '';
console.log(`\ntests: ${total.passed} passed, ${total.failed} failed${skipped}`);

/** True if all passed. What a step printed stands above the line that says how it ended. */
async function take(...steps: Step[]): Promise<boolean> {
  console.log(`\n— ${steps.map(([heading]) => heading).join(', ')}`);
  const start = performance.now();
  const codes = await Promise.all(
    steps.map(async ([heading, runStep]) => {
      const { code, printed } = await runStep().catch((error) => ({ code: 1, printed: messageOf(error) }));
      const seconds = ((performance.now() - start) / 1000).toFixed(1);
      if (printed.trim()) console.log(`\n${printed.trim()}`);
      console.log(`${heading}: ${code ? 'failed after' : 'done in'} ${seconds} s`);
      return code;
    }),
  );
  return codes.every((code) => code === 0);
}

async function prepare(): Promise<Outcome> {
  console.log(`Chromium: ${await chromiumPath()}`);
  // Without it they run too, only slower.
  await quietly(() =>
    needDebianPackages('The bare Chromium', ['chromium-headless-shell'], 'go on without it'),
  );
  console.log(`Voice worker: ${await voiceWorkerPath()}`);
  console.log(`nginx: ${await nginxFolder()}`);
  return { code: 0, printed: '' };
}

/** What it prints goes to the console with `inherit`, else into the outcome. */
function start(command: string, args: string[], output: 'inherit' | 'pipe'): Promise<Outcome> {
  return new Promise((resolve, reject) => {
    const program = spawn(command, args, { stdio: ['ignore', output, output] });
    let printed = '';
    for (const stream of [program.stdout, program.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => {
        printed += text;
      });
    }
    program.on('error', reject);
    program.on('close', (code) => resolve({ code: code ?? 1, printed }));
  });
}

function run(command: string, ...args: string[]): Promise<Outcome> {
  return start(command, args, 'pipe');
}

async function runTests(project: string, output: 'inherit' | 'pipe', ...args: string[]): Promise<Outcome> {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-tests-'));
  try {
    const file = join(folder, 'tally.json');
    process.env.TALLY_FILE = file;
    // `minimal` shows only tests that fail, with all they wrote to the console.
    const reporters = ['--reporter=minimal', '--reporter=./tools/TallyReporter.ts'];
    const all = ['run', '--project', project, ...reporters, ...args];
    const outcome = await start('vitest', all, output);
    if (!existsSync(file)) {
      total.failed += 1;
      return { code: 1, printed: `${outcome.printed}\nThe run broke off before its end.` };
    }
    const tally = readObject(JSON.parse(readFileSync(file, 'utf8')));
    total.passed += readInt(tally?.passed) ?? 0;
    // A test file that can't be loaded, or an error outside of any test, is a failure too.
    total.failed += Math.max(readInt(tally?.failed) ?? 0, outcome.code ? 1 : 0);
    total.skipped += readInt(tally?.skipped) ?? 0;
    repeated.push(...readList(tally?.repeated).map(String));
    return outcome;
  } finally {
    rmSync(folder, { recursive: true });
  }
}
