import { spawnSync } from 'node:child_process';
import { copyFile, mkdir, mkdtemp, rename, rm } from 'node:fs/promises';
import { availableParallelism, homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
// Not mediasoup itself: it looks for its worker the moment it is imported.
import mediasoup from '../node_modules/mediasoup/package.json' with { type: 'json' };
import { runQuietly } from './commands.ts';
import { needDebianPackages } from './debianPackages.ts';

const { version } = mediasoup;

const debianPackages = [
  'g++',
  'make',
  'pkg-config',
  'libssl-dev',
  'libuv1-dev',
  'libsrtp2-dev',
  'libusrsctp-dev',
  'libabsl-dev',
  'libflatbuffers-dev',
  'flatbuffers-compiler',
];

/**
 * The program that carries the practice server's voice. It is fetched or built once a machine and kept outside
 * the checkout; `MEDIASOUP_WORKER_BIN` names another one.
 */
export async function voiceWorkerPath(): Promise<string> {
  if (process.env.MEDIASOUP_WORKER_BIN) return process.env.MEDIASOUP_WORKER_BIN;
  const cache = process.env.XDG_CACHE_HOME || join(homedir(), '.cache');
  const path = join(cache, 'corvane', `mediasoup-worker-${version}`);
  if (!works(path)) await make(path);
  return path;
}

/** Two makers at once do no harm: each works in a folder of its own, and the finished program appears in one step. */
async function make(path: string): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'corvane-voice-worker-'));
  try {
    const program = (await download(folder)) ?? (await build(folder));
    const copy = join(dirname(path), basename(folder));
    await mkdir(dirname(path), { recursive: true });
    await copyFile(program, copy);
    await rename(copy, path);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function download(folder: string): Promise<string | undefined> {
  const script = join(import.meta.dirname, '../node_modules/mediasoup/npm-scripts.mjs');
  // Without the download the script would build with pip, which takes minutes and more tools: no Python, no build.
  const env = { ...process.env, PYTHON: 'false' };
  await runQuietly(process.execPath, [script, 'postinstall'], { cwd: folder, env, timeout: 120_000 }).catch(
    () => {},
  );
  const program = join(folder, 'worker/out/Release/mediasoup-worker');
  return works(program) ? program : undefined;
}

async function build(folder: string): Promise<string> {
  await needDebianPackages(
    'What builds the voice worker',
    debianPackages,
    `set MEDIASOUP_WORKER_BIN to a mediasoup-worker ${version}`,
  );
  console.log('Building the voice worker, once on this machine: a minute or two…');
  const jobs = `-j${availableParallelism()}`;
  await runQuietly('make', [jobs, '-f', 'tools/voice-worker/Makefile', `OUT=${folder}`]);
  return join(folder, 'mediasoup-worker');
}

/** Started without its settings, a worker that fits this machine leaves with this code. */
function works(program: string): boolean {
  return spawnSync(program, { env: {} }).status === 41;
}
