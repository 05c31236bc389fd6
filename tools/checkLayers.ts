/*
 * Hands the sorted paths under `src/` and a way to read them to findBreaches(), and fails with its
 * lines if there are any.
 */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { giveUp } from './commands.ts';
import { findBreaches } from './layers/findBreaches.ts';

const root = join(import.meta.dirname, '..');
const paths = globSync('src/**/*.*', { cwd: root }).sort();
const breaches = findBreaches(paths, (path) => readFileSync(join(root, path), 'utf8'));
if (breaches.length) {
  giveUp(
    `${breaches.join('\n')}\n\nImports run one way. tools/layers/layers.ts has the order, and what to do.`,
  );
}
