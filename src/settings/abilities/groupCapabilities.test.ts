/*
 * Checks that changed rights come first, that the other areas follow in catalogue order, and that
 * 56 rows come out whichever keys have changed.
 */
import { expect, it } from 'vitest';
import { groupCapabilities } from './groupCapabilities.ts';

// The first key turns no row into a changed one, so the empty justChanged group is dropped and
// people leads.
it.each([
  [['silence_system_messages'], 'people chat talk map profile calls'],
  [['users_tab'], 'justChanged chat talk map profile people calls'],
  [['own_name', 'own_photo', 'own_bio'], 'justChanged people chat talk map calls'],
])('lists every right once, with %j changed', (changed, areas) => {
  const groups = groupCapabilities(changed);
  expect(groups.map(({ area }) => area).join(' ')).toBe(areas);
  expect(groups.flatMap(({ rows }) => rows)).toHaveLength(56);
});
