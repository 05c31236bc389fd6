import compat, { type Identifier } from '@mdn/browser-compat-data' with { type: 'json' };
import { firstChromium } from './versionsByName.ts';

const { properties = {}, types = {} } = compat.css;
/** Some stand below a kind of value, such as `light-dark` below `color`. */
const functions: Identifier = Object.assign({}, ...Object.values(types), types);

/** An older browser does well without them. */
const harmless = new Set([
  // Whatever is placed by it asks for `anchor()`.
  'anchor-name',
  // The theme gives such a field more lines.
  'field-sizing',
  // Something goes at once, and not little by little.
  'interpolate-size',
  // What is chosen may have to be scrolled to.
  'scroll-initial-target',
]);

/**
 * What a style sheet uses outside of any `@supports` that came after the given Chromium: properties, their words, and
 * functions. What no Chromium has is there for other browsers.
 */
export function findNewerStyles(sheet: string, chromium: number): string[] {
  const found = new Set<string>();
  const isNewer = (name: string, feature: Identifier | undefined) => {
    const version = feature?.__compat ? firstChromium(feature.__compat) : 0;
    if (version <= chromium || version === Number.POSITIVE_INFINITY) return false;
    if (!harmless.has(name)) found.add(`${name}, which came with Chromium ${version}`);
    return true;
  };
  const code = sheet.replace(/\/\*.*?\*\/|"(\\.|[^"])*"|'(\\.|[^'])*'|url\([^)]*\)/gs, '');
  /** For each open block, whether a browser that lacks something passes it by. */
  const open: boolean[] = [];
  for (const [, text = '', end] of code.matchAll(/([^{};]*)([{};])/g)) {
    const isAsked = open.at(-1) ?? false;
    if (end === '{') open.push(isAsked || text.trim().startsWith('@supports'));
    if (end === '}') open.pop();
    const [, name = '', value = ''] = /^\s*([\w-]+)\s*:(.*)/s.exec(text) ?? [];
    const property = properties[name];
    if (end === '{' || isAsked || isNewer(name, property)) continue;
    for (const [word] of value.matchAll(/(?<![\w-])[a-z][\w-]*\(?/g)) {
      if (word.endsWith('(')) isNewer(`${word})`, functions[word.slice(0, -1)]);
      else isNewer(`${name}: ${word}`, property?.[word]);
    }
  }
  return [...found];
}
