/*
 * Navigates a router in memory, with nothing drawn, and notes for each finished navigation whether
 * it came with a view transition.
 */
import { createMemoryRouter } from 'react-router';
import { expect, it } from 'vitest';
import { letPagesSlide } from './pageSlide.ts';

it('slides a page in whoever opens it, and out on the way back', async () => {
  const paths = ['/', '/plain', '/sliding'];
  const router = letPagesSlide(createMemoryRouter(paths.map((path) => ({ path }))), ['/sliding']);
  const slid: [path: string, slid: boolean][] = [];
  router.subscribe(({ location, navigation }, { viewTransitionOpts }) => {
    // Subscribers also hear of states in between, which would add entries; idle marks the end.
    if (navigation.state === 'idle') slid.push([location.pathname, viewTransitionOpts !== undefined]);
  });
  await router.navigate('/plain');
  await router.navigate('/sliding?add=1', { replace: false });
  // Leaving /sliding slides; the next step back, between two plain pages, doesn't.
  await router.navigate(-1);
  await router.navigate(-1);
  expect(slid).toEqual([
    ['/plain', false],
    ['/sliding', true],
    ['/plain', true],
    ['/', false],
  ]);
});
