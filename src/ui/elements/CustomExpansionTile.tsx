/*
 * Draws a header that opens a list of options and reports the place of the one pressed. Whether it
 * is open is its own state, while the current choice belongs to the parent, which must pass a new
 * `title` for the header to change. The list closes in three ways: by the header, shortly after a
 * choice, or when the keyboard comes up.
 */
import { Collapsible } from '@base-ui/react/collapsible';
import type { ReactNode } from 'react';
import { useEffect, useRef, useState } from 'react';
import ArrowDropDown from '~icons/material-symbols/arrow-drop-down-rounded';
import styles from './CustomExpansionTile.module.css';
import { useKeyboardOpened } from './useKeyboardOpened.ts';

interface CustomExpansionTileProps {
  /** The current choice. */
  title: string;
  options: readonly string[];
  /** Told its place among them. */
  onSelected: (place: number) => void;
  leading?: ReactNode;
}

/** A row that opens into a list to choose from. */
export function CustomExpansionTile({ title, options, onSelected, leading }: CustomExpansionTileProps) {
  const [expanded, setExpanded] = useState(false);
  // A ref, because the timer's id must outlive renders without causing one.
  const collapseLater = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a waiting collapse when the tile is unmounted. The id is read at that moment, not when
  // the effect is set up; if nothing was ever chosen it is undefined, which clearTimeout ignores.
  useEffect(() => () => clearTimeout(collapseLater.current), []);
  useKeyboardOpened(() => setExpanded(false));

  function select(place: number) {
    // Runs before the delay, so the parent hears at once: pressing 'Gate' in ['Dock', 'Gate']
    // gives 1.
    onSelected(place);
    // Long enough to see what was pressed.
    collapseLater.current = setTimeout(() => setExpanded(false), 100);
  }

  return (
    <Collapsible.Root className={styles.tile} open={expanded} onOpenChange={setExpanded}>
      <Collapsible.Trigger className={styles.header}>
        {leading}
        <span className={styles.title}>{title}</span>
        <ArrowDropDown className={styles.arrow} aria-hidden="true" />
      </Collapsible.Trigger>
      <Collapsible.Panel className={styles.panel}>
        <ul className={styles.options}>
          {options.map((option, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two channels may have the same name
            <li key={index}>
              <button type="button" className={styles.option} onClick={() => select(index)}>
                {option}
              </button>
            </li>
          ))}
        </ul>
      </Collapsible.Panel>
    </Collapsible.Root>
  );
}
