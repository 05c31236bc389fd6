/*
 * Offers the ways to get a picture: one of the person's own, a ready-made one, or a new upload.
 * One profile feeds all the sections, and one set of addresses serves both the own pictures,
 * looked up by id, and the presets, looked up by key. Presets and changes to own pictures are
 * saved from within the sheet. An upload is not done here: the sheet closes and tells its opener
 * to go on with it.
 */
import { useState } from 'react';
import AddPhotoIcon from '~icons/material-symbols/add-a-photo-outline-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import EyeIcon from '~icons/material-symbols/visibility-outline-rounded';
import { AvatarChoices } from '../../account/profile/AvatarChoices.ts';
import type { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import type { CloseModal } from '../../ui/layout/modals.ts';
import { SheetHeading } from '../../ui/layout/SheetHeading.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import own from './AvatarChoiceSheet.module.css';
import { MyPictures } from './MyPictures.tsx';
import { ownPictureIsSaved } from './ownPictureIsSaved.ts';
import { PictureTile } from './PictureTile.tsx';
import { ProfileNote } from './ProfileNote.tsx';
import styles from './profileSheets.module.css';
import { type Addresses, useAddresses } from './useAddresses.ts';
import { useOwnProfile } from './useOwnProfile.ts';

/** What is left for the opener to do. A picture that was changed in the sheet shows everywhere at once. */
export interface AvatarChoice {
  /**
   * True when the upload button closed the sheet. Closing after a saved preset passes no value at
   * all, so the opener has to cope with undefined.
   */
  readonly wantsUpload: boolean;
  /**
   * Handed over along with the wish to upload, so the opener needn't load the profile again to
   * know it.
   */
  readonly reviewRequired: boolean;
}

interface AvatarChoiceSheetProps {
  profileService: CustomerProfileService;
  close: CloseModal<AvatarChoice>;
}

/** Where people choose the picture that colleagues see. */
export function AvatarChoiceSheet({ profileService: service, close }: AvatarChoiceSheetProps) {
  // Undefined while loading, which shows the spinner; null once it is known that there is no
  // profile, which shows the hint that no presets are ready.
  const profile = useOwnProfile(service);
  const addresses = useAddresses(service, profile);
  // With no profile at hand the upload is offered and no check is announced. The button therefore
  // already works while the rest is loading.
  const mayUpload = profile?.mayUploadPicture ?? true;
  const reviewRequired = profile?.reviewRequired ?? false;
  return (
    <>
      <SheetHeading title={t('ptt.picturePick')} />
      <div className={styles.body}>
        {profile?.message && (
          <ProfileNote waiting={AvatarChoices.waiting(profile)}>{profile.message}</ProfileNote>
        )}
        {profile?.privacySays && <WhoCanSee service={service} profile={profile} />}
        {profile && profile.pictures.length > 0 && (
          <>
            <h3 className={styles.label}>{t('pictures.yours')}</h3>
            <MyPictures service={service} pictures={profile.pictures} addresses={addresses} />
          </>
        )}
        <h3 className={styles.label}>{t('ptt.pictureReady')}</h3>
        {profile === undefined ? (
          <div className={styles.waiting}>
            <Spinner size={28} />
          </div>
        ) : (
          <Presets service={service} profile={profile} addresses={addresses} onSaved={() => close()} />
        )}
        {mayUpload ? (
          <Button
            wide
            icon={<AddPhotoIcon />}
            data-testid="picture-upload"
            onClick={() => close({ wantsUpload: true, reviewRequired })}
          >
            {t('ptt.pictureUpload')}
          </Button>
        ) : (
          <ProfileNote>{t('pictures.uploadOff')}</ProfileNote>
        )}
        {mayUpload && reviewRequired && (
          <p className={styles.hint}>
            {t(profile && AvatarChoices.waiting(profile) ? 'ptt.pictureWaiting' : 'pictures.checkedFirst')}
          </p>
        )}
      </div>
    </>
  );
}

/**
 * Tells who sees the picture at present. Only a hidden picture gets the error tone and a button to
 * show it; otherwise the text points to the settings.
 */
function WhoCanSee({ service, profile }: { service: CustomerProfileService; profile: AvatarChoices }) {
  const { isHidden, privacySays } = profile;
  const [isBusy, setBusy] = useState(false);
  const letEverybodySee = async () => {
    setBusy(true);
    // Sends 'branch', the same key as the first option in the privacy settings. The answer isn't
    // needed here, because the busy state ends either way.
    await ownPictureIsSaved(service.setPrivacy('branch'));
    setBusy(false);
  };
  return (
    <div className={styles.note} data-tone={isHidden ? 'error' : undefined} data-testid="picture-who-can-see">
      {isHidden ? <LockIcon aria-hidden="true" /> : <EyeIcon aria-hidden="true" />}
      {isHidden ? (
        <span>
          <strong>{privacySays}</strong>
          <Button busy={isBusy} data-testid="picture-let-them-see" onClick={letEverybodySee}>
            {t(isBusy ? 'pictures.justAMoment' : 'pictures.letEverybodySee')}
          </Button>
        </span>
      ) : (
        <span>
          {privacySays}
          <small>{t('pictures.changeInSettings')}</small>
        </span>
      )}
    </div>
  );
}

interface PresetsProps {
  service: CustomerProfileService;
  /**
   * Never undefined here: the sheet shows its spinner until the profile has been settled.
   */
  profile: AvatarChoices | null;
  addresses: Addresses;
  onSaved: () => void;
}

/**
 * Shows the ready-made pictures and saves the one that is tapped.
 */
function Presets({ service, profile, addresses, onSaved }: PresetsProps) {
  const [savingKey, setSavingKey] = useState<string>();
  // Covers a null profile as well as an empty list. It has to stay below useState, since React
  // needs the same hooks on every render.
  if (!profile?.presets.length) return <p className={styles.hint}>{t('pictures.noneReady')}</p>;

  const choose = async (key: string) => {
    // One save at a time: while a preset is being saved, taps on any tile are ignored, so two
    // answers can't race for the last word.
    if (savingKey !== undefined) return;
    setSavingKey(key);
    const isSaved = await ownPictureIsSaved(service.setAvatarPreset(key));
    setSavingKey(undefined);
    // After a failed save the sheet stays open and the tiles can be tapped again.
    if (isSaved) onSaved();
  };
  return (
    <div className={own.presets}>
      {profile.presets.map(({ key, name }) => (
        <PictureTile
          key={key}
          aria-label={name}
          aria-pressed={key === profile.chosenPreset}
          address={addresses.get(key)}
          isChosen={key === profile.chosenPreset}
          isBusy={key === savingKey}
          onClick={() => choose(key)}
        />
      ))}
    </div>
  );
}
