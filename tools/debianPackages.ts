import { spawnSync } from 'node:child_process';
import { findProgram, runQuietly } from './commands.ts';

/**
 * Sees to it that these Debian packages are installed. Where that takes a person's hand, the error is one
 * sentence that says what to do.
 */
export async function needDebianPackages(what: string, names: string[], otherwise: string): Promise<void> {
  if (!findProgram('apt-get')) throw new Error(`${what} is missing: ${otherwise}.`);
  const missing = missingPackages(names);
  if (missing.length === 0) return;
  if (process.getuid?.() !== 0) {
    throw new Error(`${what} is missing: run "sudo apt-get install ${missing.join(' ')}", then start again.`);
  }
  console.log(`Installing ${missing.join(', ')}…`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const wait = ['-o', 'DPkg::Lock::Timeout=300'];
  await runQuietly('apt-get', ['update', ...wait], { env });
  await runQuietly('apt-get', ['install', '-y', '--no-install-recommends', ...wait, ...missing], { env });
}

function missingPackages(names: string[]): string[] {
  // biome-ignore lint/suspicious/noTemplateCurlyInString: dpkg fills these in
  const form = '${Package} ${Status}\\n';
  const query = spawnSync('dpkg-query', ['-W', `-f=${form}`, ...names], { encoding: 'utf8' });
  const found = query.stdout.split('\n');
  return names.filter((name) => !found.includes(`${name} install ok installed`));
}
