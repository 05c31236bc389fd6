import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ownPictureChanged } from './ownPictureChanged.ts';

/** Whether the server took a change of the own pictures. It says so where it didn't, or where nobody knows. */
export async function ownPictureIsSaved(saving: Promise<boolean | null>): Promise<boolean> {
  const visit = AccountVisit.current.value;
  const isSaved = await saving;
  if (visit?.isOver) return false;
  ownPictureChanged();
  if (!isSaved) AppNotifications.instance.error(t(isSaved === null ? 'action.unsure' : 'pictures.notSaved'));
  return isSaved === true;
}
