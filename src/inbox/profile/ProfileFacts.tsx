/*
 * Lists a person's role, team and two ranks as label and value pairs. The role has a row in every
 * case, while an empty team or a rank of 0 has none.
 */
import Badge from '~icons/material-symbols/badge-outline-rounded';
import Groups from '~icons/material-symbols/groups-outline-rounded';
import Medal from '~icons/material-symbols/military-tech-outline-rounded';
import Ribbon from '~icons/material-symbols/workspace-premium-outline-rounded';
import { prettyRole } from '../../account/profile/prettyRole.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { shownRank } from '../../ui/elements/rankLook.ts';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './ProfileFacts.module.css';

export function ProfileFacts({ card: { role, team, teamRank, rank } }: { card: PeerCard }) {
  const ofTen = (value: number) => t('profile.ofTen', { rank: shownRank(value) });
  // The ranks are compared with 0 because a bare number before && would put a "0" on the page; an
  // empty team string draws nothing.
  return (
    <dl className={styles.facts}>
      <ProfileRow icon={Badge} label={t('profile.role')} value={prettyRole(role)} />
      {team && <ProfileRow icon={Groups} label={t('profile.team')} value={team} />}
      {teamRank > 0 && <ProfileRow icon={Ribbon} label={t('profile.teamRank')} value={ofTen(teamRank)} />}
      {rank > 0 && <ProfileRow icon={Medal} label={t('profile.rank')} value={ofTen(rank)} />}
    </dl>
  );
}

/**
 * The prop is renamed to Icon because JSX takes a lower-case tag for an HTML element. dir="auto"
 * lets each value choose its own reading direction.
 */
function ProfileRow({ icon: Icon, label, value }: { icon: Glyph; label: string; value: string }) {
  return (
    <div className={styles.row}>
      <dt>
        <Icon aria-hidden="true" />
        {label}
      </dt>
      <dd dir="auto">{value}</dd>
    </div>
  );
}
