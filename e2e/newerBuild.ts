import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll } from 'vitest';
import { appFolder } from '../tools/buildApp.ts';

/** A copy of the built app, so that a newer version can take its place. */
export async function copyOfTheApp(): Promise<string> {
  const folder = await newFolder();
  await cp(appFolder, folder, { recursive: true });
  return folder;
}

/** The same app under another title, of which each script has another name. */
export async function newerBuild(): Promise<string> {
  const outDir = await newFolder();
  await build({
    root: join(import.meta.dirname, '..'),
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, rolldownOptions: { output: { banner: '/* newer */' } } },
    plugins: [
      {
        name: 'newer',
        transformIndexHtml: (html) => html.replace('<title>Corvane</title>', '<title>Newer</title>'),
      },
    ],
  });
  return outDir;
}

async function newFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'corvane-app-'));
  afterAll(() => rm(folder, { recursive: true, force: true }));
  return folder;
}
