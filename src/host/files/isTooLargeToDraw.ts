import { drawsTooMuch } from './drawsTooMuch.ts';
import { objectAddressOf } from './objectAddressOf.ts';

/** Of a JPEG, which is drawn anew with each of them. Cameras and programs write ten at most. */
const mostScans = 50;

/**
 * Whether a received picture takes more than so many megapixels once it is unpacked: 31 KB can become a gigabyte, on
 * which the whole page waits. The browser reads that from the file's head, and unpacks only what is drawn.
 */
export async function isTooLargeToDraw(picture: Blob, mostMegapixels: number): Promise<boolean> {
  if (picture.type.includes('svg')) return drawsTooMuch(await picture.text());
  if (scansIn(new Uint8Array(await picture.arrayBuffer())) > mostScans) return true;
  const { address, release } = objectAddressOf(picture);
  const image = new Image();
  await new Promise((resolve) => {
    image.onload = resolve;
    image.onerror = resolve;
    image.src = address;
  });
  release();
  return image.naturalWidth * image.naturalHeight > mostMegapixels * 1_000_000;
}

/** 0 for what is no JPEG. Like a browser, this passes over whatever is no marker. */
function scansIn(bytes: Uint8Array): number {
  const [startOfPicture, endOfPicture, startOfScan] = [0xd8, 0xd9, 0xda];
  if (bytes[0] !== 0xff || bytes[1] !== startOfPicture) return 0;
  let scans = 0;
  for (let at = bytes.indexOf(0xff, 2); at >= 0; at = bytes.indexOf(0xff, at)) {
    const marker = bytes[at + 1] ?? endOfPicture;
    if (marker === endOfPicture) break;
    if (marker === startOfScan) scans++;
    // An escaped 0xff, one that fills, and points to restart from stand alone. Everything else says how long it is.
    const standsAlone = marker <= 0x01 || marker === 0xff || (marker >= 0xd0 && marker <= startOfPicture);
    const length = standsAlone ? 0 : ((bytes[at + 2] ?? 0) << 8) | (bytes[at + 3] ?? 0);
    at += marker === 0xff ? 1 : 2 + length;
  }
  return scans;
}
