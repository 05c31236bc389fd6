// @vitest-environment jsdom
import '../texts/homeTexts.ts';
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { PartDidNotLoad } from './PartDidNotLoad.tsx';

it('leads to the newer version where the server has no other any more', () => {
  const reload = vi.fn();
  // Replaces the whole location with an object that has only `reload`, so the press can be counted
  // without loading a page.
  vi.stubGlobal('location', { reload });
  render(<PartDidNotLoad />);
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }));
  expect(reload).toHaveBeenCalledOnce();
});
