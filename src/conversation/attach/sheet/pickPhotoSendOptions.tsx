/*
 * Decides whether the sheet with the sending options is needed, and opens it if so. The rights
 * come from the stored permissions, the counts from the picked items. `unprotected` means "send
 * without asking", while undefined means that the person backed out, so a caller must not treat
 * them alike.
 */
import { AppPermissions } from '../../../account/rights/AppPermissions.ts';
import { prefs } from '../../../storage/SharedPrefsStorageService.ts';
import { showAdaptiveModal } from '../../../ui/layout/modals.ts';
import { whileOpen } from '../../actions/whileOpen.ts';
import type { ChatThread } from '../../thread/ChatThread.ts';
import type { PickedFromGallery } from '../gallery/GalleryPick.ts';
import { type PhotoSendOptions, unprotected } from '../PhotoSendOptions.ts';
import { PhotoSendOptionsSheet } from './PhotoSendOptionsSheet.tsx';

/** Asks only where there are pictures and a right to protect them. Gives nothing when it was dismissed. */
export async function pickPhotoSendOptions(
  thread: ChatThread,
  items: readonly PickedFromGallery[],
): Promise<PhotoSendOptions | undefined> {
  const { allows } = AppPermissions.of(prefs());
  const may = {
    time: allows('send_timed_image'),
    oneLook: allows('send_view_once'),
    guard: allows('send_no_save'),
  };
  // Videos are left out here but count for `isAlone` below. One picture beside one video gives
  // `pictures` 1 and `isAlone` false, so no timer is offered.
  const pictures = items.filter(({ isVideo }) => !isVideo).length;
  if (pictures === 0 || !Object.values(may).some(Boolean)) return unprotected;
  return showAdaptiveModal(
    whileOpen<PhotoSendOptions>(thread, (close) => (
      <PhotoSendOptionsSheet pictures={pictures} isAlone={items.length === 1} may={may} onSend={close} />
    )),
    { maxWidth: 480 },
  );
}
