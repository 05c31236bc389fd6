import { posix } from 'node:path';
import { importsOf } from '../layers/importsOf.ts';

/**
 * Names the style sheets and classes that are used and do not exist. To TypeScript every class is there; one that is
 * looked up by a value is not checked.
 */
export function findMissingStyles(paths: readonly string[], read: (path: string) => string): string[] {
  return paths
    .filter((path) => /\.(tsx?|css)$/.test(path))
    .flatMap((path) => {
      const text = read(path);
      const at = (index: number) => `${path}:${text.slice(0, index).split('\n').length}`;
      return importsOf(path, text).flatMap(({ specifier, start }) => {
        if (!/^\..*\.css$/.test(specifier)) return [];
        const sheet = posix.join(posix.dirname(path), specifier);
        if (!paths.includes(sheet)) return `${at(start)} imports ${sheet}, which does not exist`;
        const [, styles] = /import (\w+) from ['"]$/.exec(text.slice(0, start + 1)) ?? [];
        if (!styles) return [];
        const classes = classesIn(read(sheet));
        return [...text.matchAll(new RegExp(`(?<![\\w/])${styles}\\.(\\w+)`, 'g'))]
          .filter(({ 1: name = '' }) => !classes.has(name))
          .map(({ 0: use, index }) => `${at(index)} uses ${use}, which ${sheet} does not have`);
      });
    });
}

function classesIn(sheet: string): Set<string | undefined> {
  const code = sheet.replace(/\/\*.*?\*\//gs, '');
  return new Set([...code.matchAll(/\.([A-Za-z_][\w-]*)/g)].map(([, name]) => name));
}
