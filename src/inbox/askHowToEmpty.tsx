/*
 * Asks in a dialog how far a private conversation is to be emptied, offering just the answers that
 * the rights allow. It only gives the choice back; the emptying is left to the caller.
 */
import { Button } from '../ui/controls/Button.tsx';
import styles from '../ui/elements/askQuestion.module.css';
import { ModalTitle } from '../ui/layout/ModalTitle.tsx';
import { showDialog } from '../ui/layout/modals.ts';
import { type HowToEmpty, MayEmpty } from './MayEmpty.ts';

/** Gives nothing when the person cancels, and asks nobody who may do neither. */
export async function askHowToEmpty(
  may: MayEmpty,
  isSystemThread: boolean,
  title: string,
): Promise<HowToEmpty | undefined> {
  // Narrowed before the check below: in a system thread, somebody who may only empty both sides
  // ends up with neither right and sees no dialog.
  const { mine, both } = isSystemThread ? MayEmpty.withNobodyThere(may) : may;
  if (!mine && !both) return undefined;
  // Used only where emptying both sides is not on offer. In a system thread the second sentence
  // falls away, as nobody there keeps a copy.
  const onlyHere = `It is emptied here and leaves your list.${isSystemThread ? '' : ` ${title} keeps theirs.`}`;
  // Each answer closes the dialog with its own value, while Cancel closes it with none, which the
  // caller gets as undefined.
  return showDialog<HowToEmpty>(
    (close) => (
      <div className={styles.question}>
        <ModalTitle>Delete chat with {title}</ModalTitle>
        <p>
          {both ? 'Empty it here, or on their phone as well. There is no way back from either.' : onlyHere}
        </p>
        <div className={styles.answers}>
          <Button kind="text" onClick={() => close()}>
            Cancel
          </Button>
          {mine && (
            <Button kind="text" data-testid="empty-for-me" onClick={() => close('mine')}>
              Delete for me
            </Button>
          )}
          {both && (
            <Button kind="danger" data-testid="empty-for-both" onClick={() => close('both')}>
              Delete for both of us
            </Button>
          )}
        </div>
      </div>
    ),
    { maxWidth: 480 },
  );
}
