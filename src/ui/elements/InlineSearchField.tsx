import type { ReactNode, Ref } from 'react';
import { useRef } from 'react';
import Close from '~icons/material-symbols/close-rounded';
import Search from '~icons/material-symbols/search-rounded';
import styles from './InlineSearchField.module.css';
import { NamedIcon } from './NamedIcon.tsx';

interface InlineSearchFieldProps {
  text: string;
  /** Given the new text after every change, and an empty one when the field is cleared. */
  onChanged: (text: string) => void;
  /** What can be looked for here; also the field's name for a screen reader. */
  hint: string;
  inputRef?: Ref<HTMLInputElement>;
  autoFocus?: boolean;
  /** A button that stands beside the field. */
  trailing?: ReactNode;
}

export function InlineSearchField(props: InlineSearchFieldProps) {
  const { text, onChanged, hint, inputRef, autoFocus = false, trailing } = props;
  const box = useRef<HTMLDivElement>(null);

  function clear() {
    // The button is about to go, and its focus with it.
    box.current?.querySelector('input')?.focus();
    onChanged('');
  }

  return (
    <div className={styles.row}>
      <div className={styles.box} ref={box}>
        <Search className={styles.icon} aria-hidden="true" />
        <input
          ref={inputRef}
          type="search"
          aria-label={hint}
          autoCapitalize="none"
          autoComplete="off"
          // biome-ignore lint/a11y/noAutofocus: whoever opens a search wants to type at once
          autoFocus={autoFocus}
          className={styles.input}
          enterKeyHint="search"
          onChange={(event) => onChanged(event.target.value)}
          placeholder={hint}
          value={text}
        />
        {text && (
          <NamedIcon className={styles.clear} label="Clear what you typed" noTooltip onTap={clear}>
            <Close aria-hidden="true" />
          </NamedIcon>
        )}
      </div>
      {trailing}
    </div>
  );
}
