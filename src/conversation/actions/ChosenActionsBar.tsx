/*
 * Offers a reply or a forward for the chosen messages, with `useChoice` deciding which of the two
 * is possible. Reply also needs a single chosen message. The bar renders nothing when neither is
 * possible.
 */
import Forward from '~icons/material-symbols/forward-rounded';
import Reply from '~icons/material-symbols/reply-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import type { ChatThread } from '../thread/ChatThread.ts';
import styles from './choosingBars.module.css';
import { useChoice } from './useChoice.ts';

/** Takes the composer's place while messages are chosen. */
export function ChosenActionsBar({ thread }: { thread: ChatThread }) {
  const { choosing, writing } = thread;
  const { only, reply, forward } = useChoice(thread);
  if (!reply && !forward) return null;

  return (
    <div className={styles.foot}>
      {only && reply && (
        <Button
          kind="outlined"
          data-testid="chosen-reply"
          icon={<Reply />}
          onClick={() => {
            // `only` was captured by this render, so ending the choice first does not lose the
            // message that the reply is about.
            choosing.stop();
            writing.startReply(only);
          }}
        >
          Reply
        </Button>
      )}
      {forward && (
        <Button data-testid="chosen-forward" icon={<Forward />} onClick={() => void choosing.forward()}>
          Forward
        </Button>
      )}
    </div>
  );
}
