import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { PracticeHost } from '../../e2e/host/PracticeHost.ts';

const read = (path: string) => readFileSync(join(import.meta.dirname, path), 'utf8');

/** Each use of the link, as the code spells it: the channel as a text or a constant of the file, the method as a text. */
const uses = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test|\.fixture)\.ts$/.test(file))
  .flatMap((file) => {
    const code = read(file);
    const found = code.matchAll(/hostLink\s*\.(\w+)\(\s*(?:'([^']+)'|(\w+))(?:,\s*'(\w+)')?/g);
    return [...found].map(([, kind, text, constant, method]) => ({
      kind,
      channel: text ?? new RegExp(`const ${constant} = '([^']+)'`).exec(code)?.[1] ?? `${file}: ${constant}`,
      method,
    }));
  });

it("has every channel and call in the host's pages of docs and in the practice host", () => {
  const host = new PracticeHost();
  // A small channel has no section of its own, but a row in a table.
  const sections = ['host.md', 'host-support.md'].flatMap((page) =>
    read(`../../docs/${page}`).split(/^#+ |^\| (?=`corvane\/)/m),
  );
  const missing = uses.flatMap(({ kind, channel, method }) => {
    const isWritten = sections.some(
      (one) => one.split('\n', 1)[0]?.includes(`\`${channel}\``) && one.includes(`\`${method ?? channel}\``),
    );
    const isAnswered = kind === 'handleCalls' || host.knows(channel, method);
    const what = `${channel} ${method ?? kind}`;
    return [isWritten ? [] : `docs: ${what}`, isAnswered ? [] : `e2e/host: ${what}`].flat();
  });
  expect(missing).toEqual([]);
  expect(new Set(uses.map(({ kind }) => kind))).toEqual(
    new Set(['call', 'takeKept', 'events', 'handleCalls']),
  );
});
