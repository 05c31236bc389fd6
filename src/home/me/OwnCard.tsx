/*
 * Shows the signed-in person at the top of the "me" tab: picture, name, handle, place, bio, ranks
 * and connection. The standing comes in as a prop, while the name and the active server are read
 * from storage and services during render. With canEdit the picture becomes a button and an edit
 * button appears; both load their editor when tapped.
 */
import EditIcon from '~icons/material-symbols/edit-outline-rounded';
import type { OwnStanding } from '../../account/profile/MyAccount.ts';
import { prettyRole } from '../../account/profile/prettyRole.ts';
import { ServerProfileLocalDataSource } from '../../account/servers/ServerProfileLocalDataSource.ts';
import { getIt } from '../../services.ts';
import { ChangePictureButton } from '../../settings/profile/ChangePictureButton.tsx';
import { OwnPicture } from '../../settings/profile/OwnPicture.tsx';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { RankBadge } from '../../ui/elements/RankBadge.tsx';
import { UserHandle } from '../../ui/elements/UserHandle.tsx';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { openWhenLoaded } from '../../ui/pages/openWhenLoaded.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { ownName } from '../accountActions.ts';
import { ConnectionStatus } from '../frame/ConnectionStatus.tsx';
import styles from './OwnCard.module.css';

/**
 * The import stands inside the function, so the code for changing a picture is fetched at the tap
 * and not together with the card.
 */
const changePicture = () =>
  openWhenLoaded(import('../../settings/profile/changeOwnPicture.tsx'), (code) => code.changeOwnPicture());
/**
 * The name is handed over so that the editor starts from the one shown on the card.
 */
const editProfile = (name: string) =>
  openWhenLoaded(import('../../settings/profile/editOwnProfile.tsx'), (code) => code.editOwnProfile(name));

/** The signed-in person, as their organisation knows them. */
export function OwnCard({ standing, canEdit }: { standing: OwnStanding; canEdit: boolean }) {
  // A rank of 0 draws no badge. The team badge also needs isOnATeam, so a team rank without a team
  // stays hidden.
  const { rank, teamRank, isOnATeam, handle, role, team, bio } = standing;
  const name = ownName(prefs());
  const size = useResponsive().isWatch ? 56 : 96;
  // Built once and placed either inside the button or bare, so both cases show the same picture.
  const picture = <OwnPicture name={name} size={size} />;
  // There may be no active server; the name is then undefined and drops out of the line below.
  const server = getIt.get(ServerProfileLocalDataSource).getActiveServer()?.name;
  // Missing parts are filtered out before joining, so no separator is left dangling: no role, team
  // "North" and server "Main" give "North · Main".
  const place = [role && prettyRole(role), team, server].filter(Boolean).join(' · ');
  return (
    <section className={styles.card} aria-label={t('me.account')}>
      {canEdit ? <ChangePictureButton onTap={changePicture}>{picture}</ChangePictureButton> : picture}
      <h1 className={styles.name}>{name}</h1>
      <UserHandle handle={handle} size={14} copyable />
      <p className={styles.place}>{place}</p>
      {bio && <p>{bio}</p>}
      <div className={styles.standing}>
        {rank > 0 && <RankBadge rank={rank} />}
        {isOnATeam && teamRank > 0 && <RankBadge rank={teamRank} prefix={t('me.teamRank')} />}
      </div>
      <ConnectionStatus />
      {canEdit && (
        <Button kind="text" icon={<EditIcon />} onClick={() => editProfile(name)}>
          {t('me.editProfile')}
        </Button>
      )}
    </section>
  );
}
