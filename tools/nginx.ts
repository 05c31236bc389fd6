import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rename, rm } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { findProgram, runQuietly } from './commands.ts';

/**
 * The folder of an nginx as Debian builds it, for the test of the page for operators. It is unpacked outside the
 * checkout, once a machine, and not installed: an installed one would start to serve by itself.
 */
export async function nginxFolder(): Promise<string> {
  const cache = process.env.XDG_CACHE_HOME || join(homedir(), '.cache');
  const folder = join(cache, 'corvane', 'nginx');
  if (existsSync(folder)) return folder;
  if (!findProgram('apt-get')) throw new Error(`nginx is missing: unpack Debian's package in ${folder}.`);
  console.log('Fetching nginx…');
  const cwd = await mkdtemp(join(tmpdir(), 'corvane-nginx-'));
  try {
    const fetchPackages = () => runQuietly('apt-get', ['download', 'nginx', 'nginx-common'], { cwd });
    await fetchPackages().catch(async () => {
      // The lists of a new machine are empty or old.
      await runQuietly('apt-get', ['update', '-o', 'DPkg::Lock::Timeout=300']);
      await fetchPackages();
    });
    for (const file of await readdir(cwd)) await runQuietly('dpkg-deb', ['-x', file, 'unpacked'], { cwd });
    await mkdir(dirname(folder), { recursive: true });
    await runQuietly('cp', ['-r', join(cwd, 'unpacked'), `${folder}.new`]);
    await rename(`${folder}.new`, folder);
  } finally {
    await rm(cwd, { recursive: true, force: true });
  }
  return folder;
}
