/*
 * Tries findBreaches() on small made-up trees, kept as records from path to text, so nothing is
 * read from the disk. The tables hold the ways to write an import that must be noticed; the last
 * test holds what must pass.
 */
import { expect, test } from 'vitest';
import { findBreaches } from './findBreaches.ts';

function breachesOf(files: Record<string, string>): string[] {
  // These two are there as targets from above; a file given under the same path replaces them.
  const tree: Record<string, string> = { 'src/main.tsx': '', 'src/home/tabs.ts': '', ...files };
  return findBreaches(Object.keys(tree), (path) => tree[path] ?? '');
}

test.each([
  "import { tabs } from '../home/tabs.ts';",
  "import type { Tab } from '../home/tabs';",
  "import '/src/home/tabs.ts';",
  "import Worker from '../home/tabs.ts?worker';",
  "export * from '../home/tabs.ts';",
  "export type { Tab } from '../ui/../home/tabs.ts';",
  "const load = () => import('../home/tabs.ts');",
  `const load = (name: string) => import(\`../home/\${name}.ts\`);`,
  "type Tab = import('../home/tabs.ts').Tab;",
  "new Worker(new URL('../home/tabs.ts', import.meta.url));",
  "import.meta.glob<string>(['/src/*/tabs.ts']);",
])('a lower folder may not say %s', (line) => {
  // The characters before the import take more bytes than places in a string. Were `start` counted
  // in bytes, it would run into the blank lines at the end and the line would not be 2.
  expect(breachesOf({ 'src/speech/say.ts': `// Größe ✓✓✓✓✓✓✓✓✓✓✓✓✓✓✓✓✓✓✓✓\n${line}\n\n` })).toEqual([
    'src/speech/say.ts:2 imports src/home/tabs.ts, which lies above it',
  ]);
});

test.each([
  '.a { composes: b from "../home/b.css"; }',
  '@import "../home/b.css";',
  '@import url(../home/b.css);',
])('a lower style sheet may not say %s', (line) => {
  // `src/home/b.css` is not in the tree: a target that no path matches is still judged by its
  // folder.
  expect(breachesOf({ 'src/ui/a.module.css': line })).toEqual([
    'src/ui/a.module.css:1 imports src/home/b.css, which lies above it',
  ]);
});

test.each([
  'src/ui/clock.fixture.ts',
  'src/ui/clock.test.ts',
  'src/ui/Clock.gallery.tsx',
  'src/ui/gallery/GalleryPage.ts',
  'server/people.ts',
])('the product may not import %s', (path) => {
  expect(breachesOf({ 'src/app/run.ts': `import '../../${path}';` })).toEqual([
    `src/app/run.ts:1 imports ${path}, which is no part of the product`,
  ]);
});

test('the files at the top lie below all folders, the entries above them, and no folder is without a place', () => {
  // A file at the top has height -1, so even `host` at 0 is above it. The two files in `helpers`
  // give one line between them, and a test file alone would be enough for it.
  expect(
    breachesOf({
      'src/services.ts': "import './host/phone.ts';",
      'src/app/run.ts': "import '../main.tsx';",
      'src/helpers/a.ts': '',
      'src/helpers/b.test.ts': '',
    }),
  ).toEqual([
    'src/services.ts:1 imports src/host/phone.ts, which lies above it',
    'src/app/run.ts:1 imports src/main.tsx, which lies above it',
    'src/helpers/ has no place among the layers',
  ]);
});

test('imports downwards, mere words, and all that is not shipped are free', () => {
  const upwards = "import '../home/tabs.ts'; import './clock.fixture.ts';";
  // The comment in `Dial.tsx` contains `import(`, which sends the file through the syntax tree as
  // well; neither the comment nor the text in the paragraph may count there.
  expect(
    breachesOf({
      'src/main.tsx': "import './app/run.ts';",
      'src/host/phone.ts': "import 'rxjs'; import '../services.ts'; import './port.ts';",
      'src/talk/Dial.tsx': `import '../ui/a.css'; // import('../home/tabs.ts')\nconst a = <p>import '../home/tabs.ts'</p>;`,
      'src/ui/a.css': '/* @import "../home/b.css"; */',
      'src/ui/clock.test.ts': upwards,
      'src/ui/day.fixture.ts': upwards,
      'src/ui/Clock.gallery.tsx': upwards,
    }),
  ).toEqual([]);
});
