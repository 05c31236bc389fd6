// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import Groups from '~icons/material-symbols/groups-rounded';
import { ShippedPicture } from './ShippedPicture.tsx';
import { symbolInstead } from './symbolInstead.tsx';

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

// The trace is shared: three pictures with the same source fail, yet only one line may reach the
// console.
it('leaves a symbol in every row for a missing picture, and one trace', () => {
  const print = vi.spyOn(console, 'log').mockImplementation(() => {});
  // Each row makes its own `symbolInstead`, so the single trace can't depend on sharing one
  // callback.
  const row = (key: number) => (
    <ShippedPicture
      key={key}
      src="/nobody.png"
      alt="Nobody"
      size={80}
      onMissing={symbolInstead(Groups, 80)}
    />
  );
  const { container } = render([1, 2, 3].map(row));
  // The errors are fired by hand. The pictures are collected before the first one is replaced.
  for (const picture of screen.getAllByRole('img')) fireEvent.error(picture);

  expect(container.querySelectorAll('svg')).toHaveLength(3);
  expect(print.mock.calls).toEqual([['CorvanePicture a picture that ships with the app is missing']]);
});
