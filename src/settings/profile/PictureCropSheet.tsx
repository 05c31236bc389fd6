/*
 * Lets the user move, zoom and turn a picture in a square frame and hands the cut-out square back
 * through `close`. The bytes are decoded into one bitmap, which both the painter and the final cut
 * use. Dragging, the slider and the turn buttons all write the same wanted crop, and the clamped
 * crop derived from it is what is painted, what the next change starts from and what is cut. Until
 * a bitmap is there, saving, turning and zooming are disabled, while cancelling still works.
 */
import { useEffect, useMemo, useState } from 'react';
import TurnLeftIcon from '~icons/material-symbols/rotate-left-rounded';
import TurnRightIcon from '~icons/material-symbols/rotate-right-rounded';
import {
  clampCrop,
  cutOutSquare,
  decodePicture,
  type PictureCrop,
} from '../../media/preparing/PictureCrop.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import type { CloseModal } from '../../ui/layout/modals.ts';
import { SheetHeading } from '../../ui/layout/SheetHeading.tsx';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { freshCrop } from './cropGestures.ts';
import { FramedPicturePainter } from './FramedPicturePainter.tsx';
import own from './PictureCropSheet.module.css';
import styles from './profileSheets.module.css';

interface PictureCropSheetProps {
  pictureBytes: Blob;
  saveLabel: string;
  /** With the square, as a PNG. */
  close: CloseModal<Blob>;
}

const margins = 40;

/** Where a photograph is moved, brought closer and turned before it becomes the own picture. */
export function PictureCropSheet({ pictureBytes, saveLabel, close }: PictureCropSheetProps) {
  const picture = useDecoded(pictureBytes);
  // The side stays between 180 and 300: a width of 320 gives 280, 390 gives 300 and 200 gives 180.
  // The same number sizes the frame, clamps the crop and goes into the cut, so the saved square
  // matches what was framed.
  const side = Math.min(300, Math.max(180, useResponsive().width - margins));
  const [wanted, setWanted] = useState<PictureCrop>(freshCrop);
  // Clamping is derived while rendering instead of being stored, so a new side or a freshly
  // decoded picture is taken into account without an effect. Before there is a picture there is
  // nothing to clamp against, and the wanted crop passes through as it is.
  const crop = useMemo(() => (picture ? clampCrop(wanted, picture, side) : wanted), [wanted, picture, side]);
  const [isSaving, setSaving] = useState(false);

  // A turn to the left is passed as 3, not -1, because `%` keeps the sign: (0 - 1) % 4 would be
  // -1, while (0 + 3) % 4 is 3. A turn to the right from 3 comes back to 0.
  const turn = (quarters: number) => setWanted({ ...crop, quarterTurns: (crop.quarterTurns + quarters) % 4 });
  const save = async () => {
    if (!picture) return;
    setSaving(true);
    // A cut that yields null closes with undefined, the same answer as cancelling, so the caller
    // needs only one check for both.
    close((await cutOutSquare(crop, picture, side)) ?? undefined);
  };

  return (
    <>
      <SheetHeading title={t('pictures.crop.title')} />
      <div className={styles.body}>
        <p className={styles.hint}>{t('pictures.crop.hint')}</p>
        <div className={own.frame} style={{ width: side, height: side }}>
          {picture && <FramedPicturePainter picture={picture} crop={crop} side={side} onCrop={setWanted} />}
          {picture === undefined && <Spinner size={28} />}
          {picture === null && <p role="alert">{t('pictures.crop.unreadable')}</p>}
        </div>
        <div className={own.controls} data-base-ui-swipe-ignore>
          <IconButton
            label={t('pictures.crop.turnLeft')}
            icon={<TurnLeftIcon aria-hidden="true" />}
            disabled={!picture}
            onClick={() => turn(3)}
          />
          <input
            type="range"
            aria-label={t('pictures.crop.zoom')}
            min={1}
            max={5}
            step={0.05}
            value={crop.zoom}
            disabled={!picture}
            onChange={({ target }) => setWanted({ ...crop, zoom: target.valueAsNumber })}
          />
          <IconButton
            label={t('pictures.crop.turnRight')}
            icon={<TurnRightIcon aria-hidden="true" />}
            disabled={!picture}
            onClick={() => turn(1)}
          />
        </div>
        <div className={styles.answers}>
          <Button kind="outlined" onClick={() => close()}>
            {t('action.cancel')}
          </Button>
          <Button disabled={!picture} busy={isSaving} data-testid="crop-save" onClick={save}>
            {saveLabel}
          </Button>
        </div>
      </div>
    </>
  );
}

/** Undefined while it is decoded; null when it is no picture. */
function useDecoded(bytes: Blob): ImageBitmap | null | undefined {
  const [picture, setPicture] = useState<ImageBitmap | null>();
  useEffect(() => {
    // A decoding can end after the bytes have changed or the sheet is gone; its result must then
    // not replace the current one.
    let isWanted = true;
    const decoding = decodePicture(bytes);
    void decoding.then((decoded) => isWanted && setPicture(decoded));
    return () => {
      isWanted = false;
      // A bitmap holds its memory until it is closed. Closing goes through the promise, so a
      // decoding that is still running at cleanup is released as well once it ends.
      void decoding.then((decoded) => decoded?.close());
    };
  }, [bytes]);
  return picture;
}
