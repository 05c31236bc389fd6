import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import type { ChatGroupMember } from '../../chat/ChatGroup.ts';
import { Initial } from '../../ui/elements/Initial.tsx';
import type { ThreadInputs } from '../thread/ChatThread.ts';
import { RowWords } from './RowWords.tsx';
import styles from './rows.module.css';

interface WhoIsInThisChatProps {
  members: readonly ChatGroupMember[];
  purpose: string;
  onPerson: ThreadInputs['openPerson'];
}

export function WhoIsInThisChat({ members, purpose, onPerson }: WhoIsInThisChatProps) {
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
          onClick={() => onPerson({ userId: member.personId, name: member.personName })}
        >
          <Face member={member} />
          <RowWords title={member.personName} details={[member.teamName, member.personHandle]} />
          {member.online && <span className={styles.online} role="img" aria-label="Online" />}
          {member.runsThisChat && <span className={styles.chip}>Runs this chat</span>}
        </button>
      ))}
    </div>
  );
}

function Face({ member }: { member: ChatGroupMember }) {
  const address = avatarUrlOf({ userId: member.personId, hasAvatar: member.hasPicture });
  const initial = <Initial name={member.personName} size={38} />;
  return (
    <span className={styles.face}>
      {address ? <PersonPicture address={address} size={38} fallback={initial} /> : initial}
    </span>
  );
}
