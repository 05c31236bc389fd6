/*
 * Shows the finder's notes as lines of text, each with the icon of its kind. The container is a
 * polite live region, so changed notes are read out without cutting off other speech.
 */
import Area from '~icons/material-symbols/blur-circular-rounded';
import Live from '~icons/material-symbols/circle';
import CloudOff from '~icons/material-symbols/cloud-off-outline-rounded';
import Compass from '~icons/material-symbols/explore-outline-rounded';
import Unknown from '~icons/material-symbols/help-outline-rounded';
import History from '~icons/material-symbols/history-rounded';
import Searching from '~icons/material-symbols/location-searching-rounded';
import Clock from '~icons/material-symbols/schedule-outline-rounded';
import ScreenRotation from '~icons/material-symbols/screen-rotation-outline-rounded';
import type { FinderNote } from './finderNotes.ts';
import styles from './TeammateFinderScreen.module.css';

/**
 * Keyed by the note's kind. A new kind needs an entry here, as React cannot render an undefined
 * component.
 */
const icons = {
  live: Live,
  recent: Clock,
  stale: History,
  area: Area,
  unsure: Area,
  unknown: Unknown,
  notMe: Searching,
  disturbed: Compass,
  noCompass: ScreenRotation,
  server: CloudOff,
};

/**
 * The kind is also the React key, so a list may hold each kind only once.
 */
export function FinderNoteList({ notes }: { notes: readonly FinderNote[] }) {
  return (
    <div className={styles.notes} aria-live="polite">
      {notes.map(({ kind, text }) => {
        const Icon = icons[kind];
        return (
          <p key={kind} className={styles.note}>
            <Icon aria-hidden="true" />
            {text}
          </p>
        );
      })}
    </div>
  );
}
