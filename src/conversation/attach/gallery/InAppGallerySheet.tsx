import { notBuiltYet } from '../../../notBuiltYet.ts';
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
export function InAppGallerySheet(_props: InAppGallerySheetProps) {
  notBuiltYet('media');
  return null;
}
