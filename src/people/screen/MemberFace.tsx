import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { FaceWithPresence } from '../../ui/elements/FaceWithPresence.tsx';
import { RankRing } from '../../ui/elements/RankRing.tsx';
import type { DirectoryMember } from '../DirectoryMember.ts';
import styles from './MemberFace.module.css';

const size = 40;
const letters = new Intl.Segmenter();

export function MemberFace({ member }: { member: DirectoryMember }) {
  const { id, name, hasAvatar, online, rank, teamRank } = member;
  const address = hasAvatar && avatarUrlOf({ userId: id, hasAvatar });
  const initial = letters.segment(name.trim()).containing(0)?.segment.toUpperCase() ?? '?';
  const face = (
    <span className={styles.face} aria-hidden="true">
      {address ? <PersonPicture address={address} size={size} fallback={initial} /> : initial}
    </span>
  );
  return (
    <FaceWithPresence size={size} online={online}>
      {rank === null ? face : <RankRing {...{ size, rank, teamRank }}>{face}</RankRing>}
    </FaceWithPresence>
  );
}
