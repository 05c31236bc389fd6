/*
 * Leads the user from the choice sheet to an uploaded picture of their own. Only an answer that
 * asks for an upload goes on to choosing a file, cropping, encoding as JPEG and sending, in that
 * order. Backing out of the file chooser or the crop sheet ends it silently, while a failure in
 * encoding or sending ends in an error toast. The account visit noted at the start is compared
 * again along the way, so a picture begun under one account isn't sent or announced under another.
 */
import {
  type AvatarUploadOutcome,
  CustomerProfileService,
} from '../../account/profile/CustomerProfileService.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { chooseFiles } from '../../host/files/chooseFiles.ts';
import { inTheMediaWorker } from '../../media/worker/inTheMediaWorker.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { sayWhileItIsSlow } from '../../ui/toasts/sayWhileItIsSlow.ts';
import { type AvatarChoice, AvatarChoiceSheet } from './AvatarChoiceSheet.tsx';
import { ownPictureChanged } from './ownPictureChanged.ts';
import { PictureCropSheet } from './PictureCropSheet.tsx';

export async function changeOwnPicture(): Promise<void> {
  const service = new CustomerProfileService(prefs());
  const choice = await showAdaptiveModal<AvatarChoice>(
    (close) => <AvatarChoiceSheet profileService={service} close={close} />,
    { maxWidth: 460 },
  );
  if (choice?.wantsUpload) await uploadAPicture(service, choice.reviewRequired);
}

async function uploadAPicture(service: CustomerProfileService, reviewRequired: boolean): Promise<void> {
  const visit = AccountVisit.current.value;
  const isSameAccount = () => AccountVisit.current.value === visit;
  const [file] = await chooseFiles({ accept: 'image/*' });
  if (!file || !isSameAccount()) return;
  // Not awaited here, so the profile loads while the user crops. `sending` awaits it and gives it
  // to the upload.
  const before = service.wholeProfile();
  const saveLabel = t(reviewRequired ? 'me.picture.sendForChecking' : 'action.save');
  const square = await showAdaptiveModal<Blob>(
    (close) => <PictureCropSheet pictureBytes={file} saveLabel={saveLabel} close={close} />,
    { maxWidth: 420 },
  );
  if (!square) return;

  // Not through the compressor: it leaves a PNG that can be seen through.
  const jpeg = await inTheMediaWorker('encodeJpeg', { picture: square, shortSide: 512, quality: 84 });
  // Cropping and encoding take time, so the account is compared once more right before anything is
  // sent.
  if (!isSameAccount()) return;
  const sending = async (jpeg: Blob) => service.uploadAvatarForOutcome(jpeg, await before);
  // Without a JPEG nothing is sent, and the empty outcome falls through to the error below, where
  // it reads as 'me.picture.failed'.
  const outcome = jpeg && (await sayWhileItIsSlow(t('action.sending'), sending(jpeg)));
  if (!isSameAccount()) return;
  if (!outcome?.sent) return AppNotifications.instance.error(whyNotSent(outcome));
  ownPictureChanged();
  if (outcome.pending) AppNotifications.instance.info(outcome.message || t('ptt.pictureWaiting'));
  else AppNotifications.instance.success(t('me.picture.saved'));
}

/**
 * The first match wins: a full gallery, then an unsure result, then refused or failed. Only the
 * full gallery prefers the outcome's own message.
 */
function whyNotSent(outcome: AvatarUploadOutcome | null): string {
  if (outcome?.galleryFull) return outcome.message || t('me.picture.galleryFull');
  if (outcome?.unsure) return t('action.unsure');
  return t(outcome?.refused ? 'me.picture.refused' : 'me.picture.failed');
}
