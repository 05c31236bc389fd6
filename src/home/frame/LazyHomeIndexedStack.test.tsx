// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { HomeTab } from '../../navigation/shownTab.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import type { HomeTabSpec } from '../homeTabSpecs.tsx';
import { LazyHomeIndexedStack } from './LazyHomeIndexedStack.tsx';

const Talk = () => (useIsInFront() ? 'talk in front' : 'talk hidden');

// Four tabs share the broken content, but a tab is built only when first shown, so just the map
// draws it. That matters because getByText fails on more than one match.
it('tells a hidden tab that it is not in front, and keeps a broken one to itself until it works', () => {
  // React reports a caught render error to console.error, which would clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let isBroken = true;
  const spec = (content: HomeTabSpec['content']): HomeTabSpec => ({
    label: 'ptt.map',
    icon: () => null,
    content,
  });
  const broken = spec(() => (isBroken ? expect.fail('no map') : 'the map'));
  const specs = { chat: broken, people: broken, map: broken, me: broken, talk: spec(() => <Talk />) };
  const stack = (shown: HomeTab) => (
    <LazyHomeIndexedStack specs={specs} shown={shown} rights={{} as AppPermissions} />
  );

  const { rerender } = render(stack('talk'));
  screen.getByText('talk in front');
  rerender(stack('map'));
  screen.getByText('talk hidden');
  screen.getByText(/This page could not be shown/);
  isBroken = false;
  // Leaving and coming back is what clears the failure: the guard tries anew only when isShown
  // turns from false to true. Mending the content alone would leave the message standing.
  rerender(stack('talk'));
  rerender(stack('map'));
  screen.getByText('the map');
});
