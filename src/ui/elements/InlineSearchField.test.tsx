// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, it } from 'vitest';
import { InlineSearchField } from './InlineSearchField.tsx';

afterEach(cleanup);

/**
 * Plays the parent: the field shows only the text it is given, so without this state the typed
 * name would not stay and the clear button would not appear.
 */
function Search({ onChanged }: { onChanged: (text: string) => void }) {
  const [text, setText] = useState('');
  const changed = (next: string) => {
    onChanged(next);
    setText(next);
  };
  return <InlineSearchField text={text} onChanged={changed} hint="Search people" />;
}

it('can be emptied while it holds a text, and says so once', () => {
  const heard: string[] = [];
  render(<Search onChanged={(text) => heard.push(text)} />);
  const field = screen.getByRole('searchbox', { name: 'Search people' });
  // Asks anew at each call and gives null where there is no button, so its absence can be tested
  // too.
  const clear = () => screen.queryByRole('button', { name: 'Clear what you typed' });

  expect(clear()).toBeNull();
  fireEvent.change(field, { target: { value: 'Mina' } });
  // The fallback only satisfies the type: were the button absent, the field would be clicked and
  // the list below would lack its ''.
  fireEvent.click(clear() ?? field);

  expect(heard).toEqual(['Mina', '']);
  expect(clear()).toBeNull();
  // The pressed button is gone by now, so the focus must have been moved to the field.
  expect(document.activeElement).toBe(field);
});
