import More from '~icons/material-symbols/more-horiz';
import { type PreparedMessage, splitPreparedMessages } from '../../../chat/prepared/PreparedMessage.ts';
import styles from './PreparedMessagesBar.module.css';
import { showPreparedMessagesSheet } from './showPreparedMessagesSheet.tsx';

interface PreparedMessagesBarProps {
  messages: readonly PreparedMessage[];
  enabled: boolean;
  onPick: (message: PreparedMessage) => void;
}

/** Ready-made texts, each sent by one tap. */
export function PreparedMessagesBar({ messages, enabled, onPick }: PreparedMessagesBarProps) {
  if (messages.length === 0) return null;
  const { chips, more } = splitPreparedMessages(messages);

  async function showAll() {
    const picked = await showPreparedMessagesSheet(messages);
    if (picked) onPick(picked);
  }

  // Not `disabled`: a chip that was pressed by a key keeps the focus through the cooldown.
  const chip = (act: () => unknown) => ({
    className: styles.chip,
    'aria-disabled': !enabled,
    onClick: () => enabled && act(),
  });
  return (
    <fieldset className={styles.bar} aria-label="Prepared messages">
      {chips.map((message) => (
        <button key={message.text} type="button" {...chip(() => onPick(message))}>
          <span dir="auto">{message.text}</span>
        </button>
      ))}
      {more.length > 0 && (
        <button type="button" {...chip(showAll)}>
          <More aria-hidden="true" />
          <span>More ({more.length})</span>
        </button>
      )}
    </fieldset>
  );
}
