import { globSync } from 'node:fs';
import { join } from 'node:path';
import { findNewerFunctions } from './browser/findNewerFunctions.ts';
import { oldestChromium } from './browser/oldestChromium.ts';
import { giveUp } from './commands.ts';

const root = join(import.meta.dirname, '..');
const files = globSync('src/**/*.{ts,tsx}', { cwd: root }).filter(
  (path) => !/\.(test|fixture|gallery)\./.test(path),
);
const found = findNewerFunctions(root, files, oldestChromium);
if (found.length) {
  giveUp(
    `${found.join('\n')}\n\nThe app also runs in Chromium ${oldestChromium}: ask first whether it is there.`,
  );
}
