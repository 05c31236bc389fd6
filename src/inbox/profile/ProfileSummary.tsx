/*
 * Draws the head of a profile: the face, name, handle, a note on restrictions, the bio, presence
 * and rank badges. Everything comes from the card except whether this device is offline, which
 * overrides the presence line. Tapping the face fetches the person's pictures, and the button
 * takes no second tap until that has ended.
 */
import { type MouseEvent, useState } from 'react';
import DoNotDisturb from '~icons/material-symbols/do-not-disturb-on-outline-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { canBeCalled, canBeWrittenTo, type PeerCard, restrictionInWords } from '../../messages/PeerCard.ts';
import { RankBadge } from '../../ui/elements/RankBadge.tsx';
import { UserHandle } from '../../ui/elements/UserHandle.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useIsOffline } from '../../ui/useIsOffline.ts';
import { PrivateAvatar } from '../PrivateAvatar.tsx';
import { lookAtTheirPictures } from './lookAtTheirPictures.ts';
import styles from './ProfileSummary.module.css';

/** Who the colleague is, and whether they can be reached. */
export function ProfileSummary({ card }: { card: PeerCard }) {
  const { displayName, handle, bio, online, lastSeen, rank, teamRank } = card;
  const isOffline = useIsOffline();
  const away = lastSeen ? t('profile.lastSeen', { when: lastSeen }) : t('profile.offline');
  // "|| undefined" makes React leave data-online out; false would be written as the text "false",
  // and a style that asks only for the attribute would still match. The team badge sits inside the
  // check on rank, so rank 0 with teamRank 4 shows no badge.
  return (
    <div className={styles.summary}>
      <Face card={card} />
      <div>
        <h2 className={styles.name} dir="auto">
          {displayName}
        </h2>
        <UserHandle handle={handle} size={13.5} copyable />
      </div>
      {card.restricted && <CannotAnswerNote card={card} />}
      {bio.trim() && (
        <p className={styles.bio} dir="auto">
          {bio.trim()}
        </p>
      )}
      <p className={styles.presence} data-online={(online && !isOffline) || undefined}>
        {isOffline ? t('profile.youAreOffline') : online ? t('profile.online') : away}
      </p>
      {rank > 0 && (
        <div className={styles.ranks}>
          <RankBadge rank={rank} />
          {teamRank > 0 && <RankBadge rank={teamRank} prefix={t('me.teamRank')} />}
        </div>
      )}
    </div>
  );
}

function Face({ card }: { card: PeerCard }) {
  // A second tap while the list of pictures is on its way would open them twice.
  const [looking, setLooking] = useState(false);
  // The button is taken from the event at once, because React clears currentTarget when the
  // handler returns at its first await.
  const look = async ({ currentTarget: face }: MouseEvent) => {
    if (looking) return;
    setLooking(true);
    // isConnected turns false when the button has left the document, so pictures that arrive after
    // the profile closed are not opened.
    await lookAtTheirPictures(card, () => face.isConnected);
    setLooking(false);
  };
  return (
    <button type="button" className={styles.face} onClick={look}>
      <span className="visually-hidden">{t('profile.picture', { name: card.displayName })}</span>
      <span className={styles.drawn} aria-hidden="true">
        <PrivateAvatar
          name={card.displayName}
          avatarUrl={avatarUrlOf(card)}
          online={card.online}
          radius={52}
          userId={card.userId}
        />
      </span>
    </button>
  );
}

/**
 * A restricted card may tell neither a label nor what is barred; then there is no box at all.
 */
function CannotAnswerNote({ card }: { card: PeerCard }) {
  // Each entry is a phrase or false. Somebody who can be written to but not called gives [false,
  // 'cannot be called'], and the filter leaves "cannot be called"; with both barred the two are
  // joined by "and".
  const cannot = [!canBeWrittenTo(card) && 'cannot be written to', !canBeCalled(card) && 'cannot be called'];
  const what = cannot.filter(Boolean).join(' and ');
  const restriction = restrictionInWords(card);
  if (!restriction && !what) return null;
  return (
    <div className={styles.restriction}>
      <DoNotDisturb aria-hidden="true" />
      <div>
        <strong>{restriction}</strong>
        {what && <p>{`They ${what} while this stands.`}</p>}
      </div>
    </div>
  );
}
