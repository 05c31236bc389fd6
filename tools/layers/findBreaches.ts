/*
 * Compares the place of each shipped script and style sheet with the places of what it imports. An
 * import becomes paths in targetsOf(), and faultOf() judges each of them by its height in the list
 * of layers. Files are read through the function handed in, so a test can do without a disk.
 */
import { posix } from 'node:path';
import { importsOf } from './importsOf.ts';
import { entries, isProduct, layers } from './layers.ts';

/** One line for each breach of the order of layers. `paths` are all files of `src/`, from the checkout's folder. */
export function findBreaches(paths: string[], read: (path: string) => string): string[] {
  const breaches = new Set<string>();
  for (const path of paths) {
    const folder = folderOf(path);
    // Goes for tests too, and such a file is not read any further.
    if (folder && !layers.includes(folder)) breaches.add(`src/${folder}/ has no place among the layers`);
    else if (isProduct(path) && /\.([jt]sx?|css)$/.test(path)) {
      const text = read(path);
      for (const { specifier, start } of importsOf(path, text)) {
        for (const target of targetsOf(specifier, path, paths)) {
          const fault = faultOf(path, target);
          if (fault)
            breaches.add(`${path}:${text.slice(0, start).split('\n').length} imports ${target}, ${fault}`);
        }
      }
    }
  }
  return [...breaches];
}

function targetsOf(specifier: string, importer: string, paths: string[]): string[] {
  if (!/^(\.|\/src\/)/.test(specifier)) return [];
  const name = specifier.replace(/\?.*/, '');
  // `/src/home/tabs.ts` loses its leading slash here, so that it compares with `paths`; a relative
  // name starts from the importer's folder.
  const target = posix.join(name.startsWith('/') ? '.' : posix.dirname(importer), name);
  if (/[*{]/.test(target)) return paths.filter((path) => posix.matchesGlob(path, target));
  if (paths.includes(target)) return [target];
  const endings = ['.ts', '.tsx', '/index.ts', '/index.tsx'];
  return [endings.map((ending) => target + ending).find((path) => paths.includes(path)) ?? target];
}

function faultOf(importer: string, target: string): string | undefined {
  if (!isProduct(target)) return 'which is no part of the product';
  // Equal heights are fine: files of one folder may import each other.
  return heightOf(target) > heightOf(importer) ? 'which lies above it' : undefined;
}

function heightOf(path: string): number {
  // Entries get one more than the last index. A file at the top has no folder and gets -1, below
  // `host` at 0.
  return entries.includes(path) ? layers.length : layers.indexOf(folderOf(path) ?? '');
}

function folderOf(path: string): string | undefined {
  return /^src\/([^/]+)\//.exec(path)?.[1];
}
