import { useEffect, useState } from 'react';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import type { OwnStanding } from '../../account/profile/MyAccount.ts';
import { prettyRole } from '../../account/profile/prettyRole.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Initial } from '../../ui/elements/Initial.tsx';
import { RankBadge } from '../../ui/elements/RankBadge.tsx';
import { RankRing } from '../../ui/elements/RankRing.tsx';
import { UserHandle } from '../../ui/elements/UserHandle.tsx';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { ownName } from '../accountActions.ts';
import { ConnectionStatus } from '../frame/ConnectionStatus.tsx';
import styles from './OwnCard.module.css';

/** The signed-in person, as their organisation knows them. */
export function OwnCard({ standing }: { standing: OwnStanding }) {
  const { userId, rank, teamRank, isOnATeam, handle, role, team, bio } = standing;
  const name = ownName(prefs());
  const size = useResponsive().isWatch ? 56 : 96;
  const address = usePictureAddress(userId);
  const initial = <Initial name={name} size={size} />;
  const face = address ? <PersonPicture address={address} size={size} fallback={initial} /> : initial;
  const server = getIt.get('ServerProfileLocalDataSource').getActiveServer()?.name;
  const place = [role && prettyRole(role), team, server].filter(Boolean).join(' · ');
  return (
    <section className={styles.card} aria-label={t('me.account')}>
      <RankRing size={size} rank={rank} teamRank={teamRank}>
        <span className={styles.face}>{face}</span>
      </RankRing>
      <h1 className={styles.name}>{name}</h1>
      <UserHandle handle={handle} size={14} copyable />
      <p className={styles.place}>{place}</p>
      {bio && <p>{bio}</p>}
      <div className={styles.standing}>
        {rank > 0 && <RankBadge rank={rank} />}
        {isOnATeam && teamRank > 0 && <RankBadge rank={teamRank} prefix={t('me.teamRank')} />}
      </div>
      <ConnectionStatus />
    </section>
  );
}

function usePictureAddress(userId: number): string | null {
  const [address, setAddress] = useState<string | null>(null);
  useEffect(() => {
    if (userId <= 0) return;
    let isWanted = true;
    void new CustomerProfileService(prefs()).avatarUrl(userId).then((found) => isWanted && setAddress(found));
    return () => {
      isWanted = false;
    };
  }, [userId]);
  return address;
}
