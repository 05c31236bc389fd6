import type { ReactNode } from 'react';
import Close from '~icons/material-symbols/close-rounded';
import Download from '~icons/material-symbols/download-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import styles from './PictureFrame.module.css';

interface PictureFrameProps {
  title: string;
  onClose: () => void;
  /** Left out for a picture that may not be saved. */
  onSave: (() => void) | undefined;
  children: ReactNode;
}

/** The black page on which a chat's pictures are looked at. */
export function PictureFrame({ title, onClose, onSave, children }: PictureFrameProps) {
  return (
    <section className={styles.page} aria-label="Picture" data-testid="picture-viewer">
      <header className={styles.bar}>
        <IconButton label="Close" icon={<Close />} onClick={onClose} />
        <p className={styles.title} aria-live="polite">
          {title}
        </p>
        {onSave && <IconButton label="Save to gallery" icon={<Download />} onClick={onSave} />}
      </header>
      {children}
    </section>
  );
}
