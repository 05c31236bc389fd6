/*
 * Draws a person's picture, or the initial of their name, inside a sign of whether they are
 * online, with a ring in between for those who have a rank.
 */
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { FaceWithPresence } from '../../ui/elements/FaceWithPresence.tsx';
import { initialOf } from '../../ui/elements/initialOf.ts';
import { RankRing } from '../../ui/elements/RankRing.tsx';
import type { DirectoryMember } from '../DirectoryMember.ts';
import styles from './MemberFace.module.css';

const size = 40;

export function MemberFace({ member }: { member: DirectoryMember }) {
  const { id, name, hasAvatar, online, rank, teamRank } = member;
  // False for a person without a picture, which leads to the initial below.
  const address = hasAvatar && avatarUrlOf({ userId: id, hasAvatar });
  const initial = initialOf(name);
  const face = (
    <span className={styles.face} aria-hidden="true">
      {address ? <PersonPicture address={address} size={size} fallback={initial} /> : initial}
    </span>
  );
  // The test is for null and not for falsiness, so a rank of 0 would still get its ring.
  return (
    <FaceWithPresence size={size} online={online}>
      {rank === null ? face : <RankRing {...{ size, rank, teamRank }}>{face}</RankRing>}
    </FaceWithPresence>
  );
}
