/*
 * Draws the quoted message as one button that calls `onShow`. A sender that is blank after
 * trimming reads "Message", and an empty preview leaves its element out altogether.
 */
import { type QuotedMessage, quotedPreview } from '../../../messages/QuotedMessage.ts';
import styles from './QuotedBlock.module.css';

/** The message that a reply answers. */
export function QuotedBlock({ quoted, onShow }: { quoted: QuotedMessage; onShow: () => void }) {
  const preview = quotedPreview(quoted);
  return (
    <button type="button" className={styles.quote} data-testid="chat-quoted-block" onClick={onShow}>
      <bdi className={styles.sender}>{quoted.sender.trim() || 'Message'}</bdi>
      {preview && (
        <bdi className={styles.preview} data-deleted={quoted.deleted || undefined}>
          {preview}
        </bdi>
      )}
    </button>
  );
}
