/*
 * Draws one row of the list of notices and account events. The look of the entry gives the label,
 * colour and icon, and while the page is choosing, a tick or an empty circle takes the icon's
 * place. The row holds no state: what is chosen and what a press does come from the page.
 */
import ChosenIcon from '~icons/material-symbols/check-circle-rounded';
import ChevronIcon from '~icons/material-symbols/chevron-right-rounded';
import NotChosenIcon from '~icons/material-symbols/circle-outline';
import { useRowPresses } from '../../ui/elements/useRowPresses.ts';
import styles from './happened.module.css';
import { colourOfALook, lookOf } from './lookOf.ts';
import { type WhatHappened, worthOpening } from './oneList.ts';

interface HappenedTileProps {
  entry: WhatHappened;
  line: string;
  /** Only while the page is choosing, and this one can be chosen. */
  isChosen?: boolean | undefined;
  onTap?: (() => void) | undefined;
  /**
   * Works only together with `onTap`: without that, the row gets no press handlers, no role and no
   * place in the tab order.
   */
  onHold?: (() => void) | undefined;
}

export function HappenedTile({ entry, line, isChosen, onTap, onHold }: HappenedTileProps) {
  const look = lookOf(entry);
  const presses = useRowPresses({ tap: () => onTap?.(), hold: onHold });
  // Undefined and false differ here: undefined keeps the entry's own icon and leaves
  // `aria-pressed` off, while false shows the empty circle.
  const Mark = isChosen === undefined ? look.icon : isChosen ? ChosenIcon : NotChosenIcon;
  return (
    <li>
      <div
        className={styles.tile}
        style={colourOfALook(look)}
        data-warning={look.isWarning}
        {...(onTap && { ...presses, role: 'button', tabIndex: 0, 'aria-pressed': isChosen })}
      >
        <span className={styles.mark}>
          <Mark aria-hidden="true" />
        </span>
        <div className={styles.words}>
          <p className={styles.label}>
            {look.label}
            {entry.unread && <span className={styles.unread} role="img" aria-label="Unread" />}
          </p>
          <h2 dir="auto">{entry.title}</h2>
          {entry.body.trim() && (
            <p dir="auto" className={styles.body} data-cut={worthOpening(entry) || undefined}>
              {entry.body}
            </p>
          )}
          <p className={styles.line}>{line}</p>
        </div>
        {onTap && <ChevronIcon className={styles.chevron} aria-hidden="true" />}
      </div>
    </li>
  );
}
