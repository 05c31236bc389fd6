/*
 * Asks in a dialog whether messages are to be deleted, and for whom. It deletes nothing itself:
 * the answer goes back through the promise, and the caller acts on it. The dialog also closes
 * without an answer when the conversation closes, which the caller sees as a cancel.
 */
import { useState } from 'react';
import { Button } from '../../../ui/controls/Button.tsx';
import { Checkbox } from '../../../ui/controls/Checkbox.tsx';
import styles from '../../../ui/elements/askQuestion.module.css';
import { ModalTitle } from '../../../ui/layout/ModalTitle.tsx';
import { type CloseModal, showDialog } from '../../../ui/layout/modals.ts';
import type { ChatThread, ThreadInputs } from '../../thread/ChatThread.ts';
import { whileOpen } from '../whileOpen.ts';

type ForWhom = 'me' | 'everyone';

/** Gives nothing when the person cancels. */
export function askAboutDeleting(
  thread: ChatThread,
  howMany: number,
  offerEveryone: boolean,
): Promise<ForWhom | undefined> {
  const everyone = offerEveryone ? wordsForEveryone(thread.inputs) : null;
  return showDialog<ForWhom>(
    whileOpen(thread, (close) => <DeleteQuestion howMany={howMany} everyone={everyone} close={close} />),
    { maxWidth: 400 },
  );
}

function wordsForEveryone({ conversation, peerName }: ThreadInputs): string {
  if (conversation.scope !== 'private') return 'Delete for everyone';
  // A name of spaces counts as none. ' Mei ' gives 'Delete for Mei too', and a blank name gives
  // 'Delete for both of us'.
  return peerName?.trim() ? `Delete for ${peerName.trim()} too` : 'Delete for both of us';
}

interface DeleteQuestionProps {
  howMany: number;
  /** The label of the box; null where it is not offered. */
  everyone: string | null;
  /**
   * Called without a value it means cancel, so the promise gives undefined.
   */
  close: CloseModal<ForWhom>;
}

function DeleteQuestion({ howMany, everyone, close }: DeleteQuestionProps) {
  // Starts unticked, so the wider deletion takes a deliberate tick. Where the box is not offered
  // this stays false, and Delete can answer only 'me'.
  const [forEveryone, setForEveryone] = useState(false);
  return (
    <div className={styles.question}>
      <ModalTitle>{howMany === 1 ? 'Delete message' : `Delete ${howMany} messages`}</ModalTitle>
      <p>{howMany === 1 ? 'It goes' : 'They go'} from your copy of this conversation.</p>
      {everyone && (
        <Checkbox data-testid="delete-both-ways" checked={forEveryone} onCheckedChange={setForEveryone}>
          {everyone}
        </Checkbox>
      )}
      <div className={styles.answers}>
        <Button kind="text" onClick={() => close()}>
          Cancel
        </Button>
        <Button kind="danger" data-testid="delete-go" onClick={() => close(forEveryone ? 'everyone' : 'me')}>
          Delete
        </Button>
      </div>
    </div>
  );
}
