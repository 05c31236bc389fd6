// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { fixAt } from '../../host/fixAt.fixture.ts';
import { WhoAndWhere } from './WhoAndWhere.tsx';

afterEach(cleanup);

/**
 * 0.004 degrees north of `here` is about 445 m, so an accuracy of 5000 m exceeds the whole way.
 */
const mei = { latitude: 47.004, longitude: 11.25 };
const here = { latitude: 47, longitude: 11.25 };
/**
 * A negative count lies ahead of now: -55 gives a time 55 minutes in the future.
 */
const minutesAgo = (count: number) => new Date(Date.now() - count * 60_000);

it.each([
  ['nothing of a good one', {}, undefined],
  ['that it is rougher than the way is long', { accuracyMetres: 5000 }, /only known to about 5\.0 km/],
  ['how old it is', { at: minutesAgo(125) }, /not found just now\. Last known 2 h ago/],
  ['how old it is after the clock was set back', { at: minutesAgo(-55) }, /Last known 5\d min ago/],
])('says of the own position on the way there %s', (_, change, words) => {
  const way = { isOn: true, myPlace: fixAt({ ...here, ...change }), message: '' };
  const none = () => {};
  render(
    <WhoAndWhere title="Mei" place={mei} share={null} way={way} onDirections={none} onOpenInMaps={none} />,
  );
  // `queryByRole` gives null instead of throwing, so a missing status ends as undefined, which the
  // first row expects.
  const said = screen.queryByRole('status')?.textContent;
  if (words) expect(said).toMatch(words);
  else expect(said).toBeUndefined();
});
