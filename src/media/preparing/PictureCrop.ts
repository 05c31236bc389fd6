import type { PictureSize } from './pictureSizeFromBytes.ts';

/** How a picture is framed in a square. `viewSide` is everywhere the side of that square on the screen. */
export interface PictureCrop {
  /** From the square's centre to the picture's, in the units of `viewSide`. */
  readonly offset: { readonly x: number; readonly y: number };
  readonly zoom: number;
  /** Clockwise. */
  readonly quarterTurns: number;
}

const cutSide = 512;
const mostZoom = 5;

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);

export function sizeAfterTurns({ width, height }: PictureSize, quarterTurns: number): PictureSize {
  return quarterTurns % 2 === 0 ? { width, height } : { width: height, height: width };
}

/** At which the picture just covers the square, however it is turned. */
export function coverScale({ width, height }: PictureSize, viewSide: number): number {
  const shorter = Math.min(width, height);
  return shorter > 0 ? viewSide / shorter : 1;
}

/** The nearest framing that leaves no corner of the square empty. */
export function clampCrop(crop: PictureCrop, size: PictureSize, viewSide: number): PictureCrop {
  const zoom = within(crop.zoom, 1, mostZoom);
  const { width, height } = sizeAfterTurns(size, crop.quarterTurns);
  const shift = (wanted: number, side: number) => {
    const most = Math.max(0, (side * coverScale(size, viewSide) * zoom - viewSide) / 2);
    return within(wanted, -most, most);
  };
  return { ...crop, zoom, offset: { x: shift(crop.offset.x, width), y: shift(crop.offset.y, height) } };
}

/** Draws it into a square of `side`, so the preview and the cut show the same. */
export function paintFramedPicture(
  pen: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  crop: PictureCrop,
  picture: ImageBitmap,
  side: number,
  viewSide: number,
): void {
  if (picture.width <= 0 || picture.height <= 0 || viewSide <= 0) return;
  const { offset, zoom, quarterTurns } = clampCrop(crop, picture, viewSide);
  const enlarged = side / viewSide;
  const scale = coverScale(picture, viewSide) * zoom * enlarged;
  pen.save();
  pen.translate(side / 2 + enlarged * offset.x, side / 2 + enlarged * offset.y);
  pen.rotate((quarterTurns * Math.PI) / 2);
  pen.scale(scale, scale);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, -picture.width / 2, -picture.height / 2);
  pen.restore();
}

/** A PNG of 512 by 512. */
export async function cutOutSquare(
  crop: PictureCrop,
  picture: ImageBitmap,
  viewSide: number,
): Promise<Blob | null> {
  const canvas = new OffscreenCanvas(cutSide, cutSide);
  const pen = canvas.getContext('2d');
  if (!pen || picture.width < 1 || picture.height < 1 || viewSide <= 0) return null;
  paintFramedPicture(pen, crop, picture, cutSide, viewSide);
  return canvas.convertToBlob({ type: 'image/png' }).catch(() => null);
}

/** Upright. The caller closes it. */
export function decodePicture(bytes: Blob): Promise<ImageBitmap | null> {
  return createImageBitmap(bytes).catch(() => null);
}
