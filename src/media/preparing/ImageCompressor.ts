import type { JpegOrder } from '../worker/encodeJpeg.ts';
import { inTheMediaWorker } from '../worker/inTheMediaWorker.ts';
import { ImageFacts } from './ImageFacts.ts';
import { withoutNotes } from './withoutNotes.ts';

const smallEnough = 921_600;
const headerBytes = 65_536;
const ladder = [
  { shortSide: 1600, quality: 84 },
  { shortSide: 1280, quality: 80 },
  { shortSide: 1080, quality: 72 },
  { shortSide: 860, quality: 64 },
  { shortSide: 640, quality: 55 },
];

/** What is done to pictures. Null is the answer to whatever fails. */
interface PictureTools {
  encodeJpeg(order: JpegOrder): Promise<Blob | null>;
  isSeenThrough(picture: Blob): Promise<boolean | null>;
  copyWithoutNotes(picture: Blob): Promise<Blob | null>;
}

const inTheWorker: PictureTools = {
  encodeJpeg: (order) => inTheMediaWorker('encodeJpeg', order),
  isSeenThrough: (picture) => inTheMediaWorker('isSeenThrough', picture),
  copyWithoutNotes: (picture) => inTheMediaWorker('copyWithoutNotes', picture),
};

/** Makes pictures small enough to send. Animated and transparent ones keep their format. It never fails. */
export const ImageCompressor = {
  /**
   * What goes in the picture's place: a smaller JPEG, or else the same without where and with what it was taken. Null for
   * what no browser opens, like a HEIC or a camera's raw picture: the others would get nothing but the place.
   */
  async compressFile(picture: Blob, tools = inTheWorker): Promise<Blob | null> {
    const jpeg = (await isMoreThanAJpeg(picture, tools)) ? null : await smallestJpeg(picture, tools);
    if (jpeg && jpeg.size < picture.size) return jpeg;
    const copy = await tools.copyWithoutNotes(picture);
    return copy ?? jpeg ?? (await smallestJpeg(picture, tools)) ?? cutNotesHere(picture);
  },

  /** For where a JPEG is wanted: one that is small enough is taken even if the picture was smaller. */
  async compressBytes(picture: Blob, tools = inTheWorker): Promise<Blob> {
    const jpeg = (await isMoreThanAJpeg(picture, tools)) ? null : await smallestJpeg(picture, tools);
    return jpeg && (jpeg.size <= smallEnough || jpeg.size < picture.size) ? jpeg : picture;
  },
};

/** Without the worker, whose script may be missing in a dead spot, nothing can be opened. A photo goes all the same. */
async function cutNotesHere(picture: Blob): Promise<Blob | null> {
  try {
    const kept = withoutNotes(new Uint8Array(await picture.arrayBuffer()));
    return kept && new Blob(kept, { type: picture.type });
  } catch {
    return null;
  }
}

async function isMoreThanAJpeg(picture: Blob, { isSeenThrough }: PictureTools): Promise<boolean> {
  // In a task of its own: ten files opened at once would hold up the card that shows them.
  await new Promise((resolve) => setTimeout(resolve));
  const { animated, transparent } = ImageFacts.read(await headerOf(picture));
  return animated || (transparent && (await isSeenThrough(picture)) !== false);
}

async function headerOf(picture: Blob): Promise<Uint8Array> {
  const header = picture.slice(0, headerBytes).arrayBuffer();
  return new Uint8Array(await header.catch(() => new ArrayBuffer(0)));
}

/** Goes down the ladder until one is small enough, each time from the picture itself. */
async function smallestJpeg(picture: Blob, { encodeJpeg }: PictureTools): Promise<Blob | null> {
  let best: Blob | null = null;
  for (const rung of ladder) {
    const jpeg = await encodeJpeg({ picture, ...rung });
    if (!jpeg?.size) continue;
    if (jpeg.size <= smallEnough) return jpeg;
    if (!best || jpeg.size < best.size) best = jpeg;
  }
  return best;
}
