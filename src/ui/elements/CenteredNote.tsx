import type { ReactNode } from 'react';
import styles from './CenteredNote.module.css';
import type { Glyph } from './symbolInstead.tsx';

interface CenteredNoteProps {
  icon: Glyph;
  title?: string;
  body: string;
  /** A button for what can be done about it. */
  children?: ReactNode;
}

/** Stands where a list or a page has nothing to show, and says why. */
export function CenteredNote({ icon: Icon, title, body, children }: CenteredNoteProps) {
  return (
    <div className={styles.note}>
      <span className={styles.badge}>
        <Icon aria-hidden="true" />
      </span>
      {title && <h2 className={styles.title}>{title}</h2>}
      <p className={styles.body}>{body}</p>
      {children}
    </div>
  );
}
