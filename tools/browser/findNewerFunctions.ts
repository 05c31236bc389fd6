import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { API } from 'typescript/sync';
import { versionsByName } from './versionsByName.ts';

/** After a dot or `new`, or before a dot or a bracket. What a `?.` follows may be missing. */
const used = /(?:(?<=\.|\bnew |\binstanceof )[A-Za-z]\w*\b|\b[A-Za-z]\w*(?=[.(]))(?!\?\.)/g;

/**
 * What the files use of the browser that came after the given Chromium, unless they ask whether it is there. What came
 * with the language is left to `lib` in tsconfig.json.
 */
export function findNewerFunctions(root: string, files: readonly string[], chromium: number): string[] {
  const versions = versionsByName();
  const isNewer = (name: string) => (versions.get(name) ?? 0) > chromium;
  const suspects = new Set<string>();
  for (const name of versions.keys()) {
    const [owner = '', member] = name.split('.');
    // An object of a newer kind comes from something that is newer itself.
    if (owner && isNewer(name) && !(member && isNewer(owner))) suspects.add(member ?? owner);
  }

  using api = new API({ cwd: root });
  const checker = api.createSnapshot({ openProjects: ['tsconfig.json'] }).getProjects()[0]?.checker;
  if (!checker) throw new Error(`${root} has no tsconfig.json.`);
  return files.flatMap((file) => {
    const text = readFileSync(join(root, file), 'utf8');
    const uses = [...text.matchAll(used)].filter(([name]) => suspects.has(name) && !asksFor(name, text));
    const places = uses.map(({ index }) => index);
    return checker.getSymbolAtPosition(file, places).flatMap((symbol, use) => {
      if (!symbol?.declarations.some(({ path }) => path.includes('/lib.dom.'))) return [];
      const name = checker.getFullyQualifiedName(symbol);
      const known = versions.has(name) ? name : `.${symbol.name}`;
      if (!isNewer(known)) return [];
      const line = text.slice(0, places[use]).split('\n').length;
      return `${file}:${line} uses ${name}, which came with Chromium ${versions.get(known)}`;
    });
  });
}

const asksFor = (name: string, text: string) =>
  text.includes(`'${name}' in `) || new RegExp(`typeof [\\w.]*\\b${name}\\b`).test(text);
