const rowsAtOnce = 256;

/** Whether any pixel really lets something through. Most pictures that could, such as screenshots, have none. */
export async function isSeenThrough(picture: Blob): Promise<boolean> {
  const bitmap = await createImageBitmap(picture);
  try {
    const canvas = new OffscreenCanvas(bitmap.width, rowsAtOnce);
    const pen = canvas.getContext('2d', { willReadFrequently: true });
    if (!pen) throw new Error('There is no canvas to draw on.');
    pen.globalCompositeOperation = 'copy';
    for (let top = 0; top < bitmap.height; top += rowsAtOnce) {
      pen.drawImage(bitmap, 0, -top);
      const { data } = pen.getImageData(0, 0, bitmap.width, Math.min(rowsAtOnce, bitmap.height - top));
      for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] !== 255) return true;
    }
    return false;
  } finally {
    bitmap.close();
  }
}
