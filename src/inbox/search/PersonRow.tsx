/*
 * Draws one found person as a single button: avatar, name, handle, a status and the word for what
 * a tap does. The row decides nothing about the tap itself; `action` is only its label, and the
 * caller must pass an `onTap` that fits it.
 */
import ChevronIcon from '~icons/material-symbols/chevron-right-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { prettyRole } from '../../account/profile/prettyRole.ts';
import { type PeerCard, restrictionInWords } from '../../messages/PeerCard.ts';
import { UserHandle } from '../../ui/elements/UserHandle.tsx';
import row from '../list/row.module.css';
import { PrivateAvatar } from '../PrivateAvatar.tsx';
import styles from './PersonRow.module.css';

interface PersonRowProps {
  person: PeerCard;
  action: 'Open' | 'Message';
  selected: boolean;
  onTap: () => void;
}

/** Somebody whom the search has found. */
export function PersonRow({ person, action, selected, onTap }: PersonRowProps) {
  const { userId, displayName, handle, online } = person;
  // `online || undefined` makes React leave out `data-online` for somebody offline; a plain
  // `false` would be written as the text "false".
  return (
    <button type="button" className={row.row} aria-current={selected} onClick={onTap}>
      <PrivateAvatar
        name={displayName}
        avatarUrl={avatarUrlOf(person)}
        online={online}
        radius={24}
        userId={userId}
      />
      <span className={row.lines}>
        <span className={row.line}>
          <bdi className={row.title}>{displayName}</bdi>
        </span>
        <span className={`${row.line} ${styles.status}`} data-online={online || undefined}>
          <UserHandle handle={handle} size={12} />
          {handle.trim() && <span aria-hidden="true">·</span>}
          <span className={row.text}>{statusOf(person)}</span>
        </span>
      </span>
      <span className={styles.action}>
        {action}
        <ChevronIcon aria-hidden="true" />
      </span>
    </button>
  );
}

/**
 * The first that applies wins: a restriction hides even "Online", and an empty team falls through
 * to the role.
 */
function statusOf(person: PeerCard): string {
  if (person.restricted) return restrictionInWords(person);
  return person.online ? 'Online' : person.team || prettyRole(person.role);
}
