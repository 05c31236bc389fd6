/*
 * Opens a sheet or dialog with the prepared messages as rows, and closes it with the row that is
 * tapped.
 */
import { useState } from 'react';
import Bolt from '~icons/material-symbols/bolt-rounded';
import Send from '~icons/material-symbols/send-rounded';
import { type PreparedMessage, searchPreparedMessages } from '../../../chat/prepared/PreparedMessage.ts';
import { InlineSearchField } from '../../../ui/elements/InlineSearchField.tsx';
import { ModalTitle } from '../../../ui/layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../../../ui/layout/modals.ts';
import styles from './showPreparedMessagesSheet.module.css';

/**
 * Eight messages are shown without a search field, nine with one.
 */
const mostWithoutSearch = 8;

/** Offers all prepared messages, and gives the one that was picked. */
export function showPreparedMessagesSheet(all: readonly PreparedMessage[]) {
  // The modal's own `close` serves as `onPick`, so the tapped message becomes the result that the
  // caller awaits.
  return showAdaptiveModal<PreparedMessage>((close) => <PreparedMessagesSheet all={all} onPick={close} />, {
    maxWidth: 520,
  });
}

/**
 * The texts serve as React keys for the rows, so no two messages may have the same one.
 */
interface PreparedMessagesSheetProps {
  all: readonly PreparedMessage[];
  onPick: (message: PreparedMessage) => void;
}

function PreparedMessagesSheet({ all, onPick }: PreparedMessagesSheetProps) {
  const [search, setSearch] = useState('');
  // Filtered anew at each render, from the full list and not from the last result, so deleting a
  // letter brings rows back.
  const shown = searchPreparedMessages(all, search);
  // Whether there is a search field depends on `all`, not on `shown`; otherwise it would vanish
  // while somebody types and the matches grow few.
  return (
    <div className={styles.sheet}>
      <ModalTitle className={styles.title}>
        <Bolt aria-hidden="true" />
        Prepared messages
      </ModalTitle>
      {all.length > mostWithoutSearch && (
        <search className={styles.search}>
          <InlineSearchField hint="Search" text={search} onChanged={setSearch} />
        </search>
      )}
      {shown.map((message) => (
        <button key={message.text} type="button" className={styles.row} onClick={() => onPick(message)}>
          <span className={styles.words}>
            <span dir="auto">{message.text}</span>
            {message.operator && <small>From your manager</small>}
          </span>
          <Send aria-hidden="true" />
        </button>
      ))}
      {shown.length === 0 && (
        <p className={styles.nothing} role="status">{`Nothing matches "${search.trim()}".`}</p>
      )}
    </div>
  );
}
