import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** The folders of what is built in. An icon becomes a module that does not name its package. */
const packages = new Set(['node_modules/@iconify-json/material-symbols']);

/**
 * Writes `licences.txt` beside the app: most licences ask that their text goes along. Workers are built by themselves, so
 * they need this plugin too; only the whole app is written to a folder.
 */
export const licences: Plugin = {
  name: 'licences',
  apply: 'build',
  generateBundle(_options, bundle) {
    for (const file of Object.values(bundle)) {
      for (const id of file.type === 'chunk' ? file.moduleIds : []) {
        const [folder] = /node_modules\/(.*\/node_modules\/)?(@[^/]+\/)?[^/]+/.exec(id) ?? [];
        if (folder) packages.add(folder);
      }
    }
  },
  writeBundle({ dir = '' }) {
    // What is compiled into a package, which says nothing of it, has its text beside this file.
    const texts = [...[...packages].sort().map(noticeOf), ...textsIn(import.meta.dirname, /\.txt$/)];
    writeFileSync(join(dir, 'licences.txt'), texts.join(`\n\n${'='.repeat(80)}\n\n`));
  },
};

function noticeOf(folder: string): string {
  const { name, version, license, repository, homepage } = JSON.parse(
    readFileSync(join(folder, 'package.json'), 'utf8'),
  );
  const heading = `${name} ${version} (${license}), ${repository?.url ?? repository ?? homepage}`;
  return [heading, ...textsIn(folder, /licen[cs]e|notice/i)].join('\n\n');
}

const textsIn = (folder: string, names: RegExp): string[] =>
  readdirSync(folder)
    .filter((name) => names.test(name))
    .map((name) => readFileSync(join(folder, name), 'utf8').trim());
