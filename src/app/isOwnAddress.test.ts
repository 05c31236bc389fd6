/*
 * Holds the list of own addresses against the paths of the router's pages, so that a new page
 * can't be left out of it.
 */
import type { RouteObject } from 'react-router';
import { expect, it } from 'vitest';
import { isOwnAddress } from './isOwnAddress.ts';
import { pages } from './router.tsx';

const pathsOf = ({ path, children = [] }: RouteObject): string[] => [
  ...(path ? [path] : []),
  ...children.flatMap(pathsOf),
];

it('knows the address of each page, so that it opens without a network', () => {
  // An empty list means that none was missed.
  expect(pages.flatMap(pathsOf).filter((path) => !isOwnAddress(path))).toEqual([]);
  expect(isOwnAddress('/wiki/')).toBe(false);
});
