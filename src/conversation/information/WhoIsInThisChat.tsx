/*
 * Draws the members of a conversation as buttons, in the order in which they are given, below a
 * short text about its purpose. A press hands the member's personId to onPerson, and what happens
 * then is up to the caller.
 */
import type { ChatGroupMember } from '../../chat/ChatGroup.ts';
import { useIsOffline } from '../../ui/useIsOffline.ts';
import { PersonFace } from '../bubbles/PersonFace.tsx';
import type { ThreadInputs } from '../thread/ChatThread.ts';
import { RowWords } from './RowWords.tsx';
import styles from './rows.module.css';

interface WhoIsInThisChatProps {
  members: readonly ChatGroupMember[];
  /**
   * Empty leaves out the whole block with its heading. It should come trimmed, since blanks alone
   * would count as a purpose.
   */
  purpose: string;
  onPerson: ThreadInputs['openPerson'];
}

export function WhoIsInThisChat({ members, purpose, onPerson }: WhoIsInThisChatProps) {
  // Who is online is known from the last loaded list. Without a connection that can no longer be
  // kept up, so the marks are hidden.
  const isOffline = useIsOffline();
  return (
    <div className={styles.list}>
      {purpose && (
        <div className={styles.purpose}>
          <h2>What it is for</h2>
          <p dir="auto">{purpose}</p>
        </div>
      )}
      {members.map((member) => (
        <button
          key={member.personId}
          type="button"
          className={styles.row}
          onClick={() => onPerson(member.personId)}
        >
          <PersonFace
            userId={member.personId}
            name={member.personName}
            hasAvatar={member.hasPicture}
            size={38}
          />
          <RowWords title={member.personName} details={[member.teamName, member.personHandle]} />
          {member.online && !isOffline && <span className={styles.online} role="img" aria-label="Online" />}
          {member.runsThisChat && <span className={styles.chip}>Runs this chat</span>}
        </button>
      ))}
    </div>
  );
}
