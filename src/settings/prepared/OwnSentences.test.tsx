// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { OwnSentences } from './OwnSentences.tsx';

// Adds a sentence and then the same one in another case. The second is refused: its text stays in
// the field, the list keeps its one item and one notice is given.
it('takes a sentence once, and leaves one that is there already in the field, with a word', async () => {
  await AccountInTest.start();
  const info = vi.spyOn(AppNotifications.instance, 'info').mockReturnValue();
  onTestFinished(() => {
    cleanup();
    info.mockRestore();
  });
  render(<OwnSentences />);
  const field = screen.getByRole<HTMLInputElement>('textbox');
  // Gives what the field holds, how many rows there are and how many notices were given so far,
  // read straight after the click.
  const add = (value: string) => {
    fireEvent.change(field, { target: { value } });
    fireEvent.click(screen.getByRole('button', { name: 'Add' }));
    return [field.value, screen.getAllByRole('listitem').length, info.mock.calls.length];
  };
  expect(add('On my way')).toEqual(['', 1, 0]);
  expect(add('on my way')).toEqual(['on my way', 1, 1]);
});
