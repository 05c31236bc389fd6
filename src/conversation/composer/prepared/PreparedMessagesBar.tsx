import { useRef } from 'react';
import More from '~icons/material-symbols/more-horiz';
import { type PreparedMessage, splitPreparedMessages } from '../../../chat/prepared/PreparedMessage.ts';
import { ago } from '../../../host/ago.ts';
import { openModals } from '../../../ui/layout/modals.ts';
import { useIsInFront } from '../../../ui/pages/thisPage.ts';
import { useSinceItWas } from '../../../ui/useSinceItWas.ts';
import { useValue } from '../../../ui/useValue.ts';
import styles from './PreparedMessagesBar.module.css';
import { showPreparedMessagesSheet } from './showPreparedMessagesSheet.tsx';

interface PreparedMessagesBarProps {
  messages: readonly PreparedMessage[];
  enabled: boolean;
  onPick: (message: PreparedMessage) => void;
}

/** Until then, a tap was meant for what lay over the bar, or it was the second one on the same button. */
const aSecondTap = 700;

/** Ready-made texts, each sent by one tap. */
export function PreparedMessagesBar({ messages, enabled, onPick }: PreparedMessagesBarProps) {
  const isInFront = useIsInFront();
  const sinceItWasCovered = useSinceItWas(useValue(openModals).length > 0 || !isInFront);
  const last = useRef({ name: '', at: Number.NEGATIVE_INFINITY });
  if (messages.length === 0) return null;
  const { chips, more } = splitPreparedMessages(messages);

  async function showAll() {
    const picked = await showPreparedMessagesSheet(messages);
    if (picked) onPick(picked);
  }

  // Not `disabled`: a chip that was pressed by a key keeps the focus through the cooldown.
  const chip = (name: string, act: () => unknown) => ({
    className: styles.chip,
    'aria-disabled': !enabled,
    onClick() {
      const isTheSameAgain = name === last.current.name && ago(last.current.at) < aSecondTap;
      // A key that is held goes on through the cooldown, and stays the same press after it.
      if (!(enabled || isTheSameAgain) || sinceItWasCovered() < aSecondTap) return;
      last.current = { name, at: Date.now() };
      if (!isTheSameAgain) act();
    },
  });
  return (
    <fieldset className={styles.bar} aria-label="Prepared messages">
      {chips.map((message) => (
        <button key={message.text} type="button" {...chip(message.text, () => onPick(message))}>
          <span dir="auto">{message.text}</span>
        </button>
      ))}
      {more.length > 0 && (
        <button type="button" {...chip('', showAll)}>
          <More aria-hidden="true" />
          <span>More ({more.length})</span>
        </button>
      )}
    </fieldset>
  );
}
