import { chooseFiles } from '../../../host/files/chooseFiles.ts';
import { notBuiltYet } from '../../../notBuiltYet.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import type { GalleryPick } from './GalleryPick.ts';

export interface InAppGallerySheetProps {
  picturesAllowed: boolean;
  videosAllowed: boolean;
  /** Whether the camera tile is shown. */
  camera: boolean;
  onPicked: (pick: GalleryPick) => void;
  onPhotoTaken: (photo: File) => void;
  /** For a sheet that grows to make room for the keyboard. */
  onCaptionTap?: (() => void) | undefined;
}

/** Pictures and videos of this device to choose from. It fills the height that it is given. */
export function InAppGallerySheet({ picturesAllowed, videosAllowed, onPicked }: InAppGallerySheetProps) {
  async function browse() {
    const accept = [picturesAllowed && 'image/*', videosAllowed && 'video/*'].filter(Boolean).join();
    const files = await chooseFiles({ accept, multiple: true });
    const items = files.map((file) => ({ file, isVideo: file.type.startsWith('video/') }));
    if (items.length > 0) onPicked({ items, caption: '' });
  }

  // The phone's library, the camera and the caption. `pickFromTheGallery` of the browser tests follows what stands here.
  notBuiltYet('media');
  return (
    <Button kind="text" wide data-testid="attach-gallery-browse" onClick={browse}>
      Choose from this device
    </Button>
  );
}
