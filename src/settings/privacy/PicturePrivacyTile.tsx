/*
 * Shows who may see the person's picture and lets them change it. The stored key decides which
 * option the row names; a tap opens a sheet with the options. The chosen key goes to the profile
 * service first and reaches the preferences only once the service has taken it, so the two don't
 * drift apart after a refusal.
 */
import { useState } from 'react';
import PrivacyIcon from '~icons/material-symbols/privacy-tip-outline-rounded';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../ui/useValue.ts';
import { SettingsNavTile } from '../SettingsTile.tsx';
import { AvatarPrivacySheet } from './AvatarPrivacySheet.tsx';
import { avatarPrivacyOptions } from './avatarPrivacyOptions.ts';

export function PicturePrivacyTile({ visit }: { visit: AccountVisit }) {
  const chats = GroupChats.of(visit);
  // Both results are dropped on purpose: the labels and icons below are built from the branch and
  // the team, so the row has to render again when either changes.
  useValue(chats.branch);
  useValue(chats.team);
  const [isBusy, setBusy] = useState(false);
  const options = avatarPrivacyOptions(chats);
  const current = prefs().getStringValue('avatar_privacy') ?? 'branch';

  const choose = async () => {
    const chosen = await showAdaptiveModal<string>(
      (close) => <AvatarPrivacySheet options={options} current={current} close={close} />,
      { maxWidth: 420 },
    );
    if (!chosen) return;
    setBusy(true);
    const isTaken = await new CustomerProfileService(prefs()).setPrivacy(chosen);
    // The visit can end while the request runs. Writing after that could put this choice under
    // whichever account is active by then.
    if (visit.signal.aborted) return;
    if (isTaken) await CustomerAccountScope.writeForActiveAccount(prefs(), 'avatar_privacy', chosen);
    setBusy(false);
    // A null answer means the outcome is not known, so it gets its own wording instead of the
    // failure text.
    if (isTaken) AppNotifications.instance.success(t('privacy.pictureUpdated'));
    else AppNotifications.instance.error(t(isTaken === null ? 'action.unsure' : 'privacy.pictureFailed'));
  };

  // A stored key that matches no option falls back to the first one, 'branch'.
  const { label } = options.find(({ key }) => key === current) ?? options[0];
  return (
    <SettingsNavTile
      icon={PrivacyIcon}
      title={t('privacy.picture')}
      subtitle={label}
      busy={isBusy}
      onTap={choose}
    />
  );
}
