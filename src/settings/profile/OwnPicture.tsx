/*
 * Draws the signed-in person's picture from the account's live standing, so a new rank redraws the
 * ring without any help from the parent.
 */
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { Initial } from '../../ui/elements/Initial.tsx';
import { RankRing } from '../../ui/elements/RankRing.tsx';
import { useValue } from '../../ui/useValue.ts';
import styles from './OwnPicture.module.css';

/** The signed-in person's picture in the ring of their rank, or their initial. */
export function OwnPicture({ name, size }: { name: string; size: number }) {
  const { userId, rank, teamRank } = useValue(MyAccount.instance.standing);
  // Claims a picture without knowing of one; the initial steps in if it can't be shown.
  const address = avatarUrlOf({ userId, hasAvatar: true });
  // Used twice: in place of a missing address and as the fallback of the picture.
  const initial = <Initial name={name} size={size} />;
  return (
    <RankRing size={size} rank={rank} teamRank={teamRank}>
      <span className={styles.face}>
        {address ? <PersonPicture address={address} size={size} fallback={initial} /> : initial}
      </span>
    </RankRing>
  );
}
