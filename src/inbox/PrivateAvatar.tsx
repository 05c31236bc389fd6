/*
 * Draws one of two round faces: a robot for the system's messages, or a person with presence and
 * perhaps a rank ring. A person's initials serve twice, as the face when there is no address and
 * as the fallback of the picture.
 */
import type { CSSProperties } from 'react';
import RobotIcon from '~icons/material-symbols/smart-toy-rounded';
import { PersonPicture } from '../account/pictures/PersonPicture.tsx';
import { KnownRanks } from '../channel/KnownRanks.ts';
import { FaceWithPresence } from '../ui/elements/FaceWithPresence.tsx';
import { RankRing } from '../ui/elements/RankRing.tsx';
import { useValue } from '../ui/useValue.ts';
import { initials } from './initials.ts';
import styles from './PrivateAvatar.module.css';

interface PrivateAvatarProps {
  name: string;
  avatarUrl: string | null;
  online: boolean;
  /** In pixels. */
  radius: number;
  /** The face of the system's messages. */
  system?: boolean;
  userId: number | null;
}

/** A colleague's round face, with the ring of their rank and a dot while they are online. */
export function PrivateAvatar({ name, avatarUrl, online, radius, system, userId }: PrivateAvatarProps) {
  const ranks = KnownRanks.instance;
  // The value itself is not used. Following it draws the face anew when ranks change, which the
  // plain calls to rankOf and teamRankOf below would not do.
  useValue(ranks.changes);
  // The elements below take the full width, so a radius of 20 becomes a size of 40.
  const size = radius * 2;
  const style = { '--radius': `${radius}px` } as CSSProperties;
  // Must stay below the hook, since React needs the same hooks in the same order at each drawing.
  if (system) {
    return (
      <span className={styles.system} style={style}>
        <RobotIcon aria-hidden="true" />
      </span>
    );
  }

  const letters = <span aria-hidden="true">{initials(name)}</span>;
  const face = (
    <span className={styles.person} style={style}>
      {avatarUrl ? <PersonPicture address={avatarUrl} size={size} fallback={letters} /> : letters}
    </span>
  );
  const rank = ranks.rankOf(userId);
  return (
    <FaceWithPresence size={size} online={online}>
      {rank === null ? (
        face
      ) : (
        <RankRing size={size} rank={rank} teamRank={ranks.teamRankOf(userId)}>
          {face}
        </RankRing>
      )}
    </FaceWithPresence>
  );
}
