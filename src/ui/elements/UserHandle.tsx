/*
 * Shows a handle with an @ before it, either as text or as a button that copies exactly what is
 * shown, the @ included.
 */
import ContentCopy from '~icons/material-symbols/content-copy-outline-rounded';
import { AppNotifications } from '../toasts/AppNotifications.ts';
import styles from './UserHandle.module.css';

interface UserHandleProps {
  handle: string;
  /** Size of the text in pixels, at the usual size of text. */
  size: number;
  copyable?: boolean;
}

/** The short name by which people find each other. */
export function UserHandle({ handle, size, copyable = false }: UserHandleProps) {
  // A blank handle draws nothing, where otherwise a lone @ would stand.
  if (!handle.trim()) return null;
  const shown = `@${handle.trim()}`;
  const text = <span className={styles.text}>{shown}</span>;
  // In rem the text grows with the reader's own text size: 12 becomes 0.75rem.
  const style = { fontSize: `${size / 16}rem` };

  if (!copyable) {
    return (
      <span className={styles.handle} style={style}>
        <span className="visually-hidden">ID </span>
        {text}
      </span>
    );
  }
  return (
    <button
      type="button"
      aria-label={`ID ${shown}, copy`}
      className={styles.handle}
      onClick={() => copy(shown)}
      style={style}
    >
      {text}
      <ContentCopy aria-hidden="true" width={size - 1} height={size - 1} />
    </button>
  );
}

/**
 * The click doesn't wait for this, so a refused or absent clipboard has to end here, as a message.
 */
async function copy(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    AppNotifications.instance.success('ID copied', { icon: ContentCopy });
  } catch {
    AppNotifications.instance.error('The ID could not be copied.');
  }
}
