import type { JpegOrder } from '../worker/encodeJpeg.ts';
import { inTheMediaWorker } from '../worker/inTheMediaWorker.ts';
import { ImageFacts } from './ImageFacts.ts';

type Encode = (order: JpegOrder) => Promise<Blob | null>;

const smallEnough = 921_600;
const headerBytes = 65_536;
const ladder = [
  { shortSide: 1600, quality: 84 },
  { shortSide: 1280, quality: 80 },
  { shortSide: 1080, quality: 72 },
  { shortSide: 860, quality: 64 },
  { shortSide: 640, quality: 55 },
];

const inTheWorker: Encode = (order) => inTheMediaWorker('encodeJpeg', order);

/** Makes pictures small enough to send. Animated and transparent ones stay as they are. It never fails. */
export const ImageCompressor = {
  /** A JPEG that is smaller than the picture; null when the picture is to go as it is. */
  async compressFile(picture: Blob, encode = inTheWorker): Promise<Blob | null> {
    const jpeg = await smallestJpeg(picture, encode);
    return jpeg && jpeg.size < picture.size ? jpeg : null;
  },

  /** For where a JPEG is wanted: one that is small enough is taken even if the picture was smaller. */
  async compressBytes(picture: Blob, encode = inTheWorker): Promise<Blob> {
    const jpeg = await smallestJpeg(picture, encode);
    return jpeg && (jpeg.size <= smallEnough || jpeg.size < picture.size) ? jpeg : picture;
  },
};

/** Goes down the ladder until one is small enough, each time from the picture itself. */
async function smallestJpeg(picture: Blob, encode: Encode): Promise<Blob | null> {
  // In a task of its own: ten files opened at once would hold up the card that shows them.
  await new Promise((resolve) => setTimeout(resolve));
  const header = await picture
    .slice(0, headerBytes)
    .arrayBuffer()
    .catch(() => new ArrayBuffer(0));
  const { animated, transparent } = ImageFacts.read(new Uint8Array(header));
  if (picture.size === 0 || animated || transparent) return null;
  let best: Blob | null = null;
  for (const rung of ladder) {
    const jpeg = await encode({ picture, ...rung });
    if (!jpeg?.size) continue;
    if (jpeg.size <= smallEnough) return jpeg;
    if (!best || jpeg.size < best.size) best = jpeg;
  }
  return best;
}
