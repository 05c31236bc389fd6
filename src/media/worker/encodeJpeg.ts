export interface JpegOrder {
  readonly picture: Blob;
  /** The shorter side is brought down to this. No picture grows. */
  readonly shortSide: number;
  /** From 0 to 100. */
  readonly quality: number;
}

/** Decoding turns the picture upright, and only its pixels go on: not where or with what it was taken. */
export async function encodeJpeg({ picture, shortSide, quality }: JpegOrder): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  try {
    const scale = Math.min(1, shortSide / Math.min(bitmap.width, bitmap.height));
    const canvas = new OffscreenCanvas(Math.round(bitmap.width * scale), Math.round(bitmap.height * scale));
    const pen = canvas.getContext('2d');
    if (!pen) throw new Error('There is no canvas to draw on.');
    // What shows through would otherwise come out black.
    pen.fillStyle = 'white';
    pen.fillRect(0, 0, canvas.width, canvas.height);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
  } finally {
    bitmap.close();
  }
}
