/*
 * Draws one reaction as a button that can be pressed or held. Few people are shown by their faces,
 * more by a shortened number. Screen readers get one hidden sentence with the emoji and the count,
 * since the visible emoji and number are hidden from them.
 */
import { type MessageReaction, reactionToRead } from '../../../messages/MessageReaction.ts';
import { PersonFace } from '../PersonFace.tsx';
import { howMany } from './howMany.ts';
import styles from './ReactionPill.module.css';
import { usePressOrHold } from './usePressOrHold.ts';

interface ReactionPillProps {
  reaction: MessageReaction;
  onOwnBubble: boolean;
  onPress: () => void;
  /** A held finger, a right click or the keyboard's menu key. */
  onHold: () => void;
}

const mostFaces = 3;

/** One emoji, with the faces of the few who chose it or the number of the many. */
export function ReactionPill({ reaction, onOwnBubble, onPress, onHold }: ReactionPillProps) {
  const { count, mine, people } = reaction;
  const emoji = reactionToRead(reaction.emoji);
  const presses = usePressOrHold(onPress, onHold);
  // Faces appear only if there is one for everybody counted: a count of 2 with one known person
  // shows the number. The lower bound of 1 keeps a count of 0 without people from drawing an empty
  // row.
  const showsFaces = count <= mostFaces && people.length >= Math.max(count, 1);
  return (
    <button
      type="button"
      className={styles.pill}
      data-chosen={mine || undefined}
      data-on-own={onOwnBubble || undefined}
      {...presses}
    >
      <span className="visually-hidden">{`${mine ? 'Remove ' : ''}${emoji}, ${count}`}</span>
      <span className={styles.emoji} aria-hidden="true">
        {emoji}
      </span>
      {showsFaces ? (
        <span className={styles.faces}>
          {people.slice(0, mostFaces).map(({ id, name, hasAvatar }) => (
            <PersonFace key={id} userId={id} name={name} hasAvatar={hasAvatar} size={16} />
          ))}
        </span>
      ) : (
        <span aria-hidden="true">{howMany(count)}</span>
      )}
    </button>
  );
}
