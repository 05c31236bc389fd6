import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { runQuietly } from './commands.ts';

/** Where the built app lies. */
export const appFolder = join(import.meta.dirname, '../dist');

/** Builds the app for its users, unless nothing it is made of has changed since the last time. */
export async function buildApp(): Promise<void> {
  const sources = hashOfSources();
  const stamp = join(appFolder, '.sources');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) return;
  console.log('Building the app…');
  await runQuietly('node_modules/.bin/vite', ['build', '--logLevel', 'warn']);
  writeFileSync(stamp, sources);
}

function hashOfSources(): string {
  const root = join(import.meta.dirname, '..');
  const hash = createHash('sha256');
  const files = ['src', 'public'].flatMap((folder) => filesIn(root, folder));
  for (const file of [...files, 'index.html', 'vite.config.ts', 'package.json', 'package-lock.json']) {
    hash
      .update(file)
      .update('\0')
      .update(readFileSync(join(root, file)))
      .update('\0');
  }
  return hash.digest('hex');
}

function filesIn(root: string, folder: string): string[] {
  if (!existsSync(join(root, folder))) return [];
  return readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(root.length + 1))
    .sort();
}
