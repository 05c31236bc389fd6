/*
 * Lists files, links or voice notes, one row for each message. The kind picks the row component,
 * which adds its symbol, its words and what a tap does to the common Row. Row brings the presses
 * that open the menu and a button that leads to the message in the conversation. The whole list
 * goes along to the rows, because a voice note is played with the others as its queue.
 */
import type { ReactNode } from 'react';
import ShowInChat from '~icons/material-symbols/chat-outline-rounded';
import Document from '~icons/material-symbols/description-outline-rounded';
import Link from '~icons/material-symbols/link-rounded';
import Pause from '~icons/material-symbols/pause-rounded';
import Play from '~icons/material-symbols/play-arrow-rounded';
import { readableDuration } from '../../messages/ChatAttachment.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { whenItWasSent } from '../../messages/whenItWasSent.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { openTheLink } from '../../ui/openTheLink.ts';
import { WordsAndLinks } from '../bubbles/body/WordsAndLinks.ts';
import { playVoiceNote } from '../voice/playVoiceNote.ts';
import { usePlaybackOf } from '../voice/usePlaybackOf.ts';
import { RowWords } from './RowWords.tsx';
import styles from './rows.module.css';
import type { SharedActions } from './SharedActions.ts';
import { useSharedPresses } from './useSharedPresses.ts';

interface ListProps {
  /** The newest first. */
  messages: readonly ChatMessage[];
  actions: SharedActions;
}

interface RowProps extends ListProps {
  message: ChatMessage;
}

export function SharedRows({ kind, ...list }: ListProps & { kind: 'files' | 'links' | 'voice' }) {
  // The three components take the same props, so whichever is picked can be drawn by the one
  // element below.
  const OneRow = { files: FileRow, links: LinkRow, voice: VoiceRow }[kind];
  return (
    <ul className={styles.list}>
      {list.messages.map((message) => (
        <OneRow key={message.id} message={message} {...list} />
      ))}
    </ul>
  );
}

function FileRow(props: RowProps) {
  const { message, actions } = props;
  // Empty names are passed over too: first the media record is asked, then the attachment, and the
  // plain word comes last.
  const name = message.media?.name || message.attachment?.name || 'File';
  return (
    <Row {...props} onTap={() => actions.open(message)}>
      <Document className={styles.symbol} aria-hidden="true" />
      <RowWords title={name} details={[message.sender, whenItWasSent(message)]} />
    </Row>
  );
}

function LinkRow(props: RowProps) {
  const { message } = props;
  // Only the first link of a message counts, so one with two links shows and opens the first.
  // Where none is found, the row shows the trimmed text and a tap does nothing.
  const address = WordsAndLinks.spansIn(message.body)[0]?.address;
  return (
    <Row {...props} onTap={() => address && openTheLink(address)}>
      <Link className={styles.symbol} aria-hidden="true" />
      <RowWords
        isLink
        title={address ? WordsAndLinks.withItsHost(address) : message.body.trim()}
        details={[message.sender, whenItWasSent(message)]}
      />
    </Row>
  );
}

/** Its queue is this list, since the conversation may not have loaded so far back. */
function VoiceRow(props: RowProps) {
  // The queue is handed over oldest first: notes listed as 9, 8, 7 are passed on as 7, 8, 9.
  // toReversed makes a copy, so the list on the page keeps its order.
  const { message, messages } = props;
  const playback = usePlaybackOf(message.id);
  // A paused note still has a playback: it shows Play, but in the style of the current one.
  // Without a playback it shows Play in the ordinary style.
  const Mark = playback?.playing ? Pause : Play;
  return (
    <Row {...props} onTap={() => playVoiceNote(message, messages.toReversed())}>
      <Mark
        className={playback ? styles.current : styles.symbol}
        role="img"
        aria-label={playback?.playing ? 'Pause' : 'Play'}
      />
      <RowWords
        title={whenItWasSent(message) || 'Voice message'}
        details={[readableDuration(message.attachment?.durationMs ?? 0), message.sender]}
      />
    </Row>
  );
}

/**
 * The button stands beside the pressable part and not within it, so that a press on it does not
 * also count as a tap on the row.
 */
function Row({ message, actions, onTap, children }: RowProps & { onTap: () => void; children: ReactNode }) {
  const presses = useSharedPresses(message, actions, onTap);
  return (
    <li className={styles.shared}>
      <div {...presses} className={styles.row}>
        {children}
      </div>
      <IconButton
        icon={<ShowInChat aria-hidden="true" />}
        label="Show in the conversation"
        onClick={() => actions.showInChat(message)}
      />
    </li>
  );
}
