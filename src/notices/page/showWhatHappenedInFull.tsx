/*
 * Shows one entry of the merged list in a dialog, with its whole text. The look worked out from
 * the entry gives the colour, the icon and the label, so the three agree. Nothing is changed or
 * marked as seen here.
 */
import CloseIcon from '~icons/material-symbols/close-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showDialog } from '../../ui/layout/modals.ts';
import styles from './happened.module.css';
import { colourOfALook, lookOf } from './lookOf.ts';
import type { WhatHappened } from './oneList.ts';

export function showWhatHappenedInFull(entry: WhatHappened): Promise<void> {
  const look = lookOf(entry);
  // Trimmed before the test below, so that a sender of mere spaces gets no "From" line. Entries
  // made from notices have an empty sender and get none either.
  const sender = entry.sender.trim();
  return showDialog(
    (close) => (
      <div className={styles.opened} style={colourOfALook(look)}>
        <header>
          <span className={styles.mark}>
            <look.icon aria-hidden="true" />
          </span>
          <p className={styles.label}>{look.label}</p>
          <IconButton
            label="Close"
            data-testid="close-what-happened"
            icon={<CloseIcon aria-hidden="true" />}
            onClick={() => close()}
          />
        </header>
        <ModalTitle>{entry.title}</ModalTitle>
        <p dir="auto" className={styles.body} data-first-focus>
          {entry.body}
        </p>
        {sender && <p className={styles.line}>{`From ${sender}`}</p>}
      </div>
    ),
    { maxWidth: 420 },
  );
}
