/*
 * Lists the people who reacted to a message and opens the profile of the one that is pressed. The
 * press closes the sheet with that person as its result, and only then does the caller open the
 * profile, so the two are not on top of each other. Loading, failure and an empty list share one
 * plain frame without a count.
 */
import type { ChatResult } from '../../../chat/ChatResult.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { type ReactionPerson, reactionToRead } from '../../../messages/MessageReaction.ts';
import { showAdaptiveModal } from '../../../ui/layout/modals.ts';
import { PersonFace } from '../../bubbles/PersonFace.tsx';
import { SheetFrame } from '../../SheetFrame.tsx';
import type { ChatThread } from '../../thread/ChatThread.ts';
import { useLoaded } from '../../useLoaded.ts';
import { whileOpen } from '../whileOpen.ts';
import { SheetNote } from './SheetNote.tsx';
import styles from './sheets.module.css';

/** Everybody who put a mark on a message. Each of them leads to their profile. */
export async function showWhoReacted(thread: ChatThread, message: ChatMessage): Promise<void> {
  const person = await showAdaptiveModal<ReactionPerson>(
    whileOpen(thread, (close) => (
      <ReactionPeopleSheet load={() => thread.chat.whoReacted(message.id)} onPick={close} />
    )),
  );
  // Nobody is given when the sheet was dismissed or when the thread closed it.
  if (person) thread.inputs.openPerson(person.id);
}

interface ReactionPeopleSheetProps {
  load: () => Promise<ChatResult<readonly ReactionPerson[]>>;
  /**
   * This is the modal's own close function, so picking somebody and closing the sheet are one
   * step.
   */
  onPick: (person: ReactionPerson) => void;
}

function ReactionPeopleSheet({ load, onPick }: ReactionPeopleSheetProps) {
  const answer = useLoaded(load);
  if (answer?.kind !== 'ok' || answer.value.length === 0) {
    // This is worked out while loading too, but the note shows it only once there is an answer;
    // until then it shows a spinner. A success that gets here has an empty list.
    const why = answer?.kind === 'ok' ? 'Nobody has marked this yet.' : 'That could not be loaded just now.';
    return (
      <SheetFrame title="Reactions">
        <SheetNote>{answer && why}</SheetNote>
      </SheetFrame>
    );
  }
  return (
    <SheetFrame title={`Reactions · ${answer.value.length}`}>
      <ul className={styles.people}>
        {answer.value.map((person) => (
          <li key={person.id}>
            <button type="button" className={styles.person} onClick={() => onPick(person)}>
              <PersonFace userId={person.id} name={person.name} hasAvatar={person.hasAvatar} size={38} />
              <span className={styles.name}>
                <bdi>{person.name}</bdi>
              </span>
              <span className={styles.emoji}>{reactionToRead(person.emoji)}</span>
            </button>
          </li>
        ))}
      </ul>
    </SheetFrame>
  );
}
