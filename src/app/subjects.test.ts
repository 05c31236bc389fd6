// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { Moments } from '../account/visit/SubjectStart.ts';
import { Hooks } from '../Hooks.ts';
import { fixedOrders } from './fixedOrders.ts';
import { stepsOf } from './shell/tellTheSubjects.ts';
import { subjects } from './subjects.ts';

it('lists every subject that has a start', () => {
  // The glob's keys look like `/src/calls/start.ts`, which splits into an empty part, `src`,
  // `calls` and `start.ts`, so index 2 is the folder.
  const folders = Object.keys(import.meta.glob('/src/*/start.ts')).map((file) => file.split('/')[2]);
  expect(Object.keys(subjects).sort()).toEqual(folders.sort());
});

it.each(Object.keys(fixedOrders) as (keyof Moments)[])(
  '%s begins with its fixed order, and has no name twice',
  (moment) => {
    const names = stepsOf(moment).map(({ name }) => name);
    expect(names.slice(0, fixedOrders[moment].length)).toEqual(fixedOrders[moment]);
    // A Set keeps the first of each name in its place, so a repeated name makes the right side
    // shorter.
    expect(names).toEqual([...new Set(names)]);
  },
);

// `speak` stays null after the fill, so it alone is named.
it('names the hooks that nobody has filled', () => {
  const hooks = new Hooks<Record<'ring' | 'speak', () => void>>({ ring: null, speak: null });
  hooks.fill({ ring() {} });
  expect(() => hooks.all).toThrow('Nobody has filled the hooks speak.');
});
