/*
 * Hands the sorted paths under `src/` and a reader to findMissingStyles(), and fails with what it
 * returns, if anything.
 */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { giveUp } from './commands.ts';
import { findMissingStyles } from './styles/findMissingStyles.ts';

const root = join(import.meta.dirname, '..');
const paths = globSync('src/**/*.*', { cwd: root }).sort();
const missing = findMissingStyles(paths, (path) => readFileSync(join(root, path), 'utf8'));
if (missing.length) giveUp(missing.join('\n'));
