/*
 * Looks in the sources for functions and in the built style sheets for styles that the oldest
 * Chromium lacks. Both searches add to one list, and a list that isn't empty ends the run with
 * exit code 1.
 */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findNewerFunctions } from './browser/findNewerFunctions.ts';
import { findNewerStyles } from './browser/findNewerStyles.ts';
import { oldestChromium } from './browser/oldestChromium.ts';
import { appFolder, buildApp } from './buildApp.ts';
import { giveUp } from './commands.ts';

const root = join(import.meta.dirname, '..');
const files = globSync('src/**/*.{ts,tsx}', { cwd: root }).filter(
  (path) => !/\.(test|fixture|gallery)\./.test(path),
);
const found = findNewerFunctions(root, files, oldestChromium);

// As built: much that is newer has been written in an older way by then.
await buildApp();
// Reads what buildApp() has left in the app's folder, so it has to come after it.
for (const sheet of globSync('assets/*.css', { cwd: appFolder })) {
  const newer = findNewerStyles(readFileSync(join(appFolder, sheet), 'utf8'), oldestChromium);
  found.push(...newer.map((what) => `${sheet} uses ${what}`));
}
if (found.length) {
  giveUp(
    `${found.join('\n')}\n\nThe app also runs in Chromium ${oldestChromium}: ask first whether it is there.`,
  );
}
