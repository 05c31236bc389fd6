/*
 * Shows each draft left in another conversation, to be sent here or removed. Either button empties
 * that draft in the store, whose change makes Writing publish a new list, so nothing is taken out
 * here.
 */
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { useValue } from '../../ui/useValue.ts';
import type { Writing } from './Writing.ts';
import styles from './WrittenForAnother.module.css';

/** What somebody had written when they were moved. It goes to nobody by itself. */
export function WrittenForAnother({ writing, mayWrite }: { writing: Writing; mayWrite: boolean }) {
  const left = useValue(writing.left);
  const { sending, edit } = useValue(writing.state);
  // Counts a pause of either kind, as sendLeft does, while a typed text is held up only by the
  // server's. Since sendLeft checks again before it empties the draft, a click that comes too
  // early loses nothing.
  const hasToWait = useValue(writing.cooldown.state).left > 0;
  return left.map((draft) => (
    <section key={draft.name} className={styles.left} data-testid="chat-written-for-another">
      <h2 className={styles.title} role="status">
        Written for {draft.name}
      </h2>
      <p className={styles.text} dir={chatTextDirection(draft.text)}>
        {draft.text.trim()}
      </p>
      <div className={styles.actions}>
        <Button kind="text" onClick={() => writing.removeLeft(draft)}>
          Remove
        </Button>
        <Button
          kind="text"
          disabled={!mayWrite || sending || edit !== null || hasToWait}
          onClick={() => void writing.sendLeft(draft)}
        >
          Send
        </Button>
      </div>
    </section>
  ));
}
