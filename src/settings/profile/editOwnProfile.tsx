/*
 * Opens the sheet for the own name, words and picture, and tells by a toast how saving went. The
 * picture is changed by its own flow, started from within the sheet, so the result covers only the
 * name and the bio.
 */
import { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { prettyRole } from '../../account/profile/prettyRole.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AboutYouSheet } from './AboutYouSheet.tsx';
import { changeOwnPicture } from './changeOwnPicture.tsx';
import { OwnPicture } from './OwnPicture.tsx';
import type { AboutYouResult } from './saveAboutYou.ts';

export async function editOwnProfile(displayName: string): Promise<void> {
  // Read once on opening: the sheet gets these values as they stand now and isn't handed later
  // changes from here.
  const { handle, role, team } = MyAccount.instance.standing.value;
  const result = await showAdaptiveModal<AboutYouResult>(
    (close) => (
      <AboutYouSheet
        profileService={new CustomerProfileService(prefs())}
        displayName={displayName}
        handle={handle}
        role={role && prettyRole(role)}
        team={team}
        avatar={<OwnPicture name={displayName} size={72} />}
        onChangePicture={changeOwnPicture}
        close={close}
      />
    ),
    { maxWidth: 460 },
  );
  // Waiting is asked first because a bio that waits also counts as saved; the other order would
  // announce it as in force. A sheet closed without a result shows no toast.
  if (result?.nameWaiting || result?.bioWaiting) AppNotifications.instance.info(t('me.profile.waiting'));
  else if (result?.nameSaved || result?.bioSaved) AppNotifications.instance.success(t('me.profile.saved'));
}
