/*
 * Shows a sheet with the counts of who received and read a message, and a row for each receipt.
 * The sheet loads its answer when it is shown and passes through three stages: a spinner, then
 * either a sentence about the failure or the list. The numbers in the chips come from the answer's
 * own counts and are not added up from the rows.
 */
import DoneAll from '~icons/material-symbols/done-all-rounded';
import Done from '~icons/material-symbols/done-rounded';
import Clock from '~icons/material-symbols/schedule-outline-rounded';
import type { ChatResult } from '../../../chat/ChatResult.ts';
import type { MessageInfo, MessageReceipt } from '../../../chat/MessageInfo.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { showAdaptiveModal } from '../../../ui/layout/modals.ts';
import { PersonFace } from '../../bubbles/PersonFace.tsx';
import { SheetFrame } from '../../SheetFrame.tsx';
import type { ChatThread } from '../../thread/ChatThread.ts';
import { useLoaded } from '../../useLoaded.ts';
import { whileOpen } from '../whileOpen.ts';
import { SheetNote } from './SheetNote.tsx';
import styles from './sheets.module.css';

/** Who has received a message, and who has read it. */
export function showMessageInfo(thread: ChatThread, message: ChatMessage): Promise<void> {
  // Bound to the thread by whileOpen, so the sheet does not outlive its conversation.
  return showAdaptiveModal(
    whileOpen(thread, () => (
      <SheetFrame title="Message info">
        <MessageInfoSheet load={() => thread.chat.info(message.id)} />
      </SheetFrame>
    )),
    { maxWidth: 520 },
  );
}

function MessageInfoSheet({ load }: { load: () => Promise<ChatResult<MessageInfo>> }) {
  const answer = useLoaded(load);
  // Without an answer yet the note gets undefined and shows its spinner; with a failed one it gets
  // the sentence. Below this line the answer is a success, so its value can be taken apart.
  if (answer?.kind !== 'ok') return <SheetNote>{answer && 'Could not load message info.'}</SheetNote>;
  const { recipientCount, deliveredCount, readCount, receipts } = answer.value;
  return (
    <>
      <p className={styles.chips}>
        <span className={styles.chip} data-read>
          <DoneAll aria-hidden width={16} height={16} />
          Read {readCount}/{recipientCount}
        </span>
        <span className={styles.chip}>
          <Done aria-hidden width={16} height={16} />
          Received {deliveredCount}/{recipientCount}
        </span>
      </p>
      {receipts.length === 0 ? (
        <SheetNote>No recipients.</SheetNote>
      ) : (
        <ul className={styles.people} aria-label="Recipients">
          {receipts.map((receipt) => (
            <Recipient key={receipt.memberId} receipt={receipt} />
          ))}
        </ul>
      )}
    </>
  );
}

function Recipient({ receipt }: { receipt: MessageReceipt }) {
  const { memberId, memberName, hasPicture, read } = receipt;
  // Mark is capitalised because JSX takes a lower-case name for an HTML tag.
  const { words, Mark } = howFarItGot(receipt);
  return (
    <li className={styles.person} data-read={read || undefined}>
      <PersonFace userId={memberId} name={memberName} hasAvatar={hasPicture} size={30} />
      <span className={styles.name}>
        <bdi>{memberName}</bdi>
        <small>{words}</small>
      </span>
      <Mark aria-hidden width={18} height={18} />
    </li>
  );
}

/**
 * The furthest stage wins, so read is tested before delivered: a receipt with both set says
 * 'Read'. A missing time leaves just the word, without a time after it.
 */
function howFarItGot({ read, readWhenText, delivered, deliveredWhenText }: MessageReceipt) {
  if (read) return { words: `Read ${readWhenText ?? ''}`, Mark: DoneAll };
  if (delivered) return { words: `Received ${deliveredWhenText ?? ''}`, Mark: Done };
  return { words: 'Not delivered yet', Mark: Clock };
}
