/*
 * Checks `findMissingStyles` on two small files held in memory.
 */
import { expect, it } from 'vitest';
import { findMissingStyles } from './findMissingStyles.ts';

it('names style sheets and classes that do not exist', () => {
  const files: Record<string, string> = {
    'src/Dial.tsx': `import own from './Dial.module.css';
import './gone.css';
export const Dial = () => <p className={own.wheel}><b className={own.weel} /><i className={own[name]} /></p>;`,
    'src/Dial.module.css': `/* .weel */ .row { & .wheel { composes: b from "./shared.css"; } }`,
  };
  expect(findMissingStyles(Object.keys(files), (path) => files[path] ?? '')).toEqual([
    'src/Dial.tsx:3 uses own.weel, which src/Dial.module.css does not have',
    'src/Dial.tsx:2 imports src/gone.css, which does not exist',
    'src/Dial.module.css:1 imports src/shared.css, which does not exist',
  ]);
});
