/*
 * Draws an attached file as one button with its icon, name and size. `canDownload` changes only
 * what is shown, namely the icon at the end and the words "view only" behind the size; a press
 * calls `onOpen` either way.
 */
import Download from '~icons/material-symbols/download-rounded';
import View from '~icons/material-symbols/visibility-outline-rounded';
import type { ChatAttachment } from '../../../messages/ChatAttachment.ts';
import { readableBytes } from '../../../messages/readableBytes.ts';
import styles from './FileAttachmentBubble.module.css';
import { fileIconFor } from './fileIconFor.ts';

export function FileAttachmentBubble({
  attachment,
  onOpen,
}: {
  attachment: ChatAttachment;
  onOpen: () => void;
}) {
  const { name, mime, bytes, canDownload } = attachment;
  const size = readableBytes(bytes);
  // Capitalised like `Way` below, since JSX takes a lower-case name for an HTML element.
  const Kind = fileIconFor(mime);
  const Way = canDownload ? Download : View;
  return (
    <button type="button" className={styles.file} onClick={onOpen}>
      <Kind aria-hidden="true" className={styles.kind} />
      <span className={styles.about}>
        <bdi className={styles.name}>{name || 'File'}</bdi>
        {size && <span className={styles.size}>{canDownload ? size : `${size} · view only`}</span>}
      </span>
      <Way aria-hidden="true" className={styles.way} />
    </button>
  );
}
