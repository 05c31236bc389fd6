/*
 * Draws one line of the channel chat, with a warning beside a name that the system reserves for
 * itself.
 */
import { memo } from 'react';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import type { ChatLine } from './ChannelChat.ts';
import styles from './ChatLineBubble.module.css';

/**
 * Takes the line's fields as separate props: the chat makes new line objects each time, and memo
 * compares only the fields.
 */
export const ChatLineBubble = memo(function ChatLineBubble({ mine, name, text, posesAsTheSystem }: ChatLine) {
  return (
    <div className={styles.bubble} data-mine={mine || undefined}>
      <span className={styles.name}>
        <bdi>{name}</bdi>
        {posesAsTheSystem && <WarningIcon role="img" aria-label="A reserved name" />}
      </span>
      <p className={styles.text} dir={chatTextDirection(text)}>
        {text}
      </p>
    </div>
  );
});
