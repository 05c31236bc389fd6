/*
 * Runs the search for newer browser functions on a small project in a temporary folder, whose one
 * page joins uses that must be reported with lookalikes that must not.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { findNewerFunctions } from './findNewerFunctions.ts';

const newer = `
  URL.parse('');
  new Response().bytes();
  document.querySelector('dialog')?.requestClose();
  new CloseWatcher();
  document.caretPositionFromPoint(1, 2);
`;

/**
 * Same names on other owners, functions of the language, a mention in a comment, an optional call,
 * and uses whose presence the text asks for.
 */
const known = `
  URL.canParse('');
  Date.parse('');
  JSON.parse('');
  [1].toSorted();
  const own = { parse: () => 1, bytes: 2 };
  own.parse();
  own.bytes;
  // URL.parse
  document.startViewTransition?.();
  if ('moveBefore' in Element.prototype) document.body.moveBefore(document.body, null);
  if (typeof CommandEvent === 'function') new CommandEvent('');
`;

it('names what came after the given Chromium, unless its presence is asked for', () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-browser-'));
  try {
    const options = { compilerOptions: { lib: ['ES2023', 'DOM'], types: [] } };
    writeFileSync(join(folder, 'tsconfig.json'), JSON.stringify(options));
    writeFileSync(join(folder, 'page.ts'), newer + known);
    // Cuts off the version, which comes from the compatibility data.
    const found = findNewerFunctions(folder, ['page.ts'], 120).map((line) => line.replace(/,.*/, ''));
    expect(found).toEqual([
      'page.ts:2 uses URL.parse',
      'page.ts:3 uses Body.bytes',
      'page.ts:4 uses HTMLDialogElement.requestClose',
      'page.ts:5 uses CloseWatcher',
      'page.ts:6 uses Document.caretPositionFromPoint',
    ]);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
