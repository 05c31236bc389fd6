import { createHash } from 'node:crypto';
import { existsSync, globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { runQuietly } from './commands.ts';

const root = join(import.meta.dirname, '..');
const sources = [
  'src/**/*.*',
  'public/**/*.*',
  'index.html',
  'unseen.html',
  'vite.config.ts',
  'package*.json',
  'tools/browser/oldestChromium.ts',
];

/** Where the built app lies. */
export const appFolder = join(root, 'dist');

/** Builds the app for its users, unless nothing it is made of has changed since the last time. */
export async function buildApp(): Promise<void> {
  const hash = hashOfSources();
  const stamp = join(appFolder, '.sources');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === hash) return;
  console.log('Building the app…');
  await runQuietly('node_modules/.bin/vite', ['build', '--logLevel', 'warn']);
  writeFileSync(stamp, hash);
}

function hashOfSources(): string {
  const hash = createHash('sha256');
  for (const file of globSync(sources, { cwd: root }).sort()) {
    hash.update(`${file}\0`).update(readFileSync(join(root, file)));
  }
  return hash.digest('hex');
}
