/*
 * Lets the person choose pictures and videos, write a caption and hand both to onPicked. One
 * GalleryPicking holds the choice for as long as the sheet is mounted; the source above draws and
 * changes it, while the caption form reads it and appears once something is chosen. Sending first
 * reads the chosen files, then reports those that failed and passes on the rest. The camera goes
 * its own way, through takePhoto to onPhotoTaken.
 */
import { useEffect, useRef, useState } from 'react';
import Send from '~icons/material-symbols/send-rounded';
import { cameraChannel } from '../../../host/channels/cameraChannel.ts';
import { inAndroidHost } from '../../../host/inAndroidHost.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { TextField } from '../../../ui/controls/TextField.tsx';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../../ui/useValue.ts';
import type { GalleryPick } from './GalleryPick.ts';
import { GalleryPicking } from './GalleryPicking.ts';
import styles from './InAppGallerySheet.module.css';
import { PhoneLibrary } from './PhoneLibrary.tsx';
import { PickedInABrowser } from './PickedInABrowser.tsx';

export interface InAppGallerySheetProps {
  picturesAllowed: boolean;
  videosAllowed: boolean;
  /** Whether the camera tile is shown. */
  camera: boolean;
  /** Chosen from the beginning. */
  pasted: readonly File[];
  onPicked: (pick: GalleryPick) => void;
  takePhoto: () => Promise<File | null>;
  onPhotoTaken: (photo: File) => void;
  /** For a sheet that grows to make room for the keyboard. */
  onCaptionTap?: (() => void) | undefined;
}

/** Pictures and videos of this device to choose from. It fills the height that it is given. */
export function InAppGallerySheet(props: InAppGallerySheetProps) {
  const { picturesAllowed, videosAllowed, camera, pasted, onPicked, takePhoto, onPhotoTaken, onCaptionTap } =
    props;
  // Made once by the initializer, so later changes of these props do not reach it.
  const [picking] = useState(() => new GalleryPicking(picturesAllowed, videosAllowed, pasted));
  const { chosen } = useValue(picking.state);
  const [caption, setCaption] = useState('');
  const [isReading, setIsReading] = useState(false);
  // Also tells whether the sheet is still mounted: React sets it to null on unmounting, and the
  // async functions below look at it after waiting.
  const panel = useRef<HTMLDivElement>(null);

  // Only the Android host has a library to open. The signal ends with the sheet, so that the
  // picking can tell that nobody is looking any more.
  useEffect(() => {
    const shown = new AbortController();
    if (inAndroidHost) void picking.openTheLibrary(shown.signal);
    return () => shown.abort();
  }, [picking]);

  async function send() {
    // The form can be submitted again with the Enter key while files are still being read; the
    // second attempt ends here.
    if (isReading) return;
    setIsReading(true);
    const items = await picking.files();
    // Closed while reading: nothing is sent and no warning appears.
    if (!panel.current) return;
    setIsReading(false);
    // With 5 chosen and 3 read, the warning says "2 of 5 could not be read." and the 3 are still
    // sent. With none read there is only the warning, and the sheet stays open with its caption.
    const missing = chosen.length - items.length;
    if (missing > 0) AppNotifications.instance.warning(`${missing} of ${chosen.length} could not be read.`);
    if (items.length > 0) onPicked({ items, caption: caption.trim() });
  }

  async function takeOne() {
    // Null means that there is no photo, and the sheet stays as it is.
    const photo = await takePhoto();
    if (photo && panel.current) onPhotoTaken(photo);
  }

  // Both take the same props, so either can stand in the same place. The capital letter makes JSX
  // treat the variable as a component.
  const Source = inAndroidHost ? PhoneLibrary : PickedInABrowser;
  return (
    <div ref={panel} className={styles.panel}>
      <Source picking={picking} onCamera={camera && cameraChannel.isThere() ? takeOne : undefined} />
      {chosen.length > 0 && (
        <form
          className={styles.caption}
          // Whoever has pasted a picture writes on.
          data-first-focus
          onSubmit={(event) => {
            event.preventDefault();
            void send();
          }}
        >
          <TextField
            hideLabel
            label="Caption"
            hint="Add a caption"
            enterKeyHint="send"
            autoComplete="off"
            value={caption}
            onValueChange={setCaption}
            onFocus={onCaptionTap}
          />
          <Button type="submit" icon={<Send />} busy={isReading}>
            Send {chosen.length}
          </Button>
        </form>
      )}
    </div>
  );
}
