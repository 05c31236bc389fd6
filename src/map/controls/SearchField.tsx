/*
 * A text field bound to MapSearch: each keystroke goes to search.type(), and the text shown comes
 * back from search.text. Escape closes the search.
 */
import { useEffect, useRef } from 'react';
import ClearIcon from '~icons/material-symbols/cancel-rounded';
import SearchIcon from '~icons/material-symbols/search-rounded';
import { useValue } from '../../ui/useValue.ts';
import type { MapSearch } from '../MapSearch.ts';
import styles from './SearchField.module.css';

const hint = 'Search place or person';

export function SearchField({ search }: { search: MapSearch }) {
  const text = useValue(search.text);
  const input = useRef<HTMLInputElement>(null);
  // Runs once after mounting, so the person can type without tapping the field first.
  useEffect(() => input.current?.focus(), []);
  const clear = () => {
    void search.type('');
    // The clear button disappears with the text, so the focus has to go back to the field or it
    // would be lost.
    input.current?.focus();
  };
  return (
    <search className={styles.field}>
      <SearchIcon aria-hidden="true" />
      <input
        ref={input}
        value={text}
        dir="auto"
        placeholder={hint}
        aria-label={hint}
        autoComplete="off"
        enterKeyHint="search"
        onKeyDown={({ key }) => key === 'Escape' && search.close()}
        onChange={({ target }) => void search.type(target.value)}
      />
      {text && (
        <button type="button" aria-label="Clear what you typed" onClick={clear}>
          <ClearIcon />
        </button>
      )}
    </search>
  );
}
