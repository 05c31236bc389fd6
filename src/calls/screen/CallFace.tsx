/*
 * Draws who a call is with, as a round badge for a group or as a picture, with an initial to fall
 * back on, for one person. The radius given from outside sets the size for the styles and for the
 * picture and its ring alike.
 */
import type { CSSProperties } from 'react';
import GroupIcon from '~icons/material-symbols/groups-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { initialOf } from '../../ui/elements/initialOf.ts';
import { RankRing } from '../../ui/elements/RankRing.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { CallState } from '../records/CallState.ts';
import styles from './CallFace.module.css';

interface CallFaceProps {
  call: CallState;
  /**
   * In pixels, of the disc without the ring around it.
   */
  radius: number;
  /** Rings spread from it while the call rings. */
  halo: 'incoming' | 'outgoing' | null;
}

/** The other person's picture, or the badge of a group. */
export function CallFace({ call, radius, halo }: CallFaceProps) {
  // The type for styles knows no custom properties, hence the cast where this is used.
  const look = { '--radius': `${radius}px` };
  return (
    <div className={styles.face} style={look as CSSProperties} data-halo={halo ?? undefined}>
      {call.isGroup ? (
        <GroupBadge count={call.participants.length} />
      ) : (
        <Avatar call={call} radius={radius} />
      )}
    </div>
  );
}

function Avatar({ call, radius }: { call: CallState; radius: number }) {
  const address = avatarUrlOf({ userId: call.peerId, hasAvatar: call.peerHasAvatar });
  const initial = initialOf(call.peerName);
  const disc = (
    <span className={styles.disc} aria-hidden="true">
      {address ? <PersonPicture address={address} size={radius * 2} fallback={initial} /> : initial}
    </span>
  );
  // Below 1 there is no rank to show, and a plain ring takes its place.
  if (call.peerRank < 1) return <span className={styles.ring}>{disc}</span>;
  // The ring adds its width of 5 on both sides: a radius of 60 gives a disc of 120 and a ring of
  // 130.
  return (
    <RankRing size={radius * 2 + 10} ringWidth={5} rank={call.peerRank} teamRank={call.peerTeamRank}>
      {disc}
    </RankRing>
  );
}

/** Who is in it is not known before the first poll. */
function GroupBadge({ count }: { count: number }) {
  // At 0 the number is left out of the label and of the badge, so an unknown group isn't shown as
  // an empty one.
  const label = count > 0 ? t('call.groupOf', { count }) : t('call.group');
  return (
    <span className={styles.ring} role="img" aria-label={label}>
      <span className={`${styles.disc} ${styles.group}`}>
        <GroupIcon />
        {count > 0 && count}
      </span>
    </span>
  );
}
