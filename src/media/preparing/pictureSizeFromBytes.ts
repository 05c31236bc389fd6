/*
 * Reads a picture's width and height straight from its header bytes. The format found by formatOf
 * picks the branch, and WebP and JPEG have readers of their own. Length checks come before the
 * reads, so that a header cut short gives null where a DataView would throw.
 */
import { formatOf, standsAt } from './headerBytes.ts';

export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/**
 * From the header, without decoding. It is the size as stored: a camera's note to turn the picture is not read.
 * @keptOnPurpose
 */
export function pictureSizeFromBytes(bytes: Uint8Array): PictureSize | null {
  if (bytes.length < 16) return null;
  // The offset matters for a subarray, whose buffer begins earlier than its bytes.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  switch (formatOf(bytes)) {
    case 'png':
      return bytes.length < 24 ? null : { width: view.getUint32(16), height: view.getUint32(20) };
    case 'gif':
      return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
    case 'webp':
      return bytes.length < 30 ? null : ofWebp(bytes, view);
    case 'jpeg':
      return ofJpeg(view);
    case 'unknown':
      if (bytes.length < 26 || !standsAt(bytes, 0, 'BM')) return null;
      // A BMP stored from the top row down has a negative height.
      return { width: Math.abs(view.getInt32(18, true)), height: Math.abs(view.getInt32(22, true)) };
  }
}

function ofWebp(bytes: Uint8Array, view: DataView): PictureSize | null {
  const low14 = (value: number) => value & 0x3fff;
  if (standsAt(bytes, 12, 'VP8X')) {
    // Three bytes, little-endian, hold the side less one: 300 is stored as 299, or 2b 01 00.
    const side = (at: number) => 1 + view.getUint16(at, true) + (view.getUint8(at + 2) << 16);
    return { width: side(24), height: side(27) };
  }
  if (standsAt(bytes, 12, 'VP8 ')) {
    return { width: low14(view.getUint16(26, true)), height: low14(view.getUint16(28, true)) };
  }
  if (!standsAt(bytes, 12, 'VP8L')) return null;
  const sides = view.getUint32(21, true);
  // Both sides are packed as 14 bits each, less one, the width lowest.
  return { width: low14(sides) + 1, height: low14(sides >>> 14) + 1 };
}

const standsAlone = (marker: number) => marker === 1 || (marker >= 0xd0 && marker <= 0xd9);
/**
 * These three share the range of the frame headers but carry tables or are reserved, so no size
 * stands in them.
 */
const isFrameHeader = (marker: number) => marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker);

function ofJpeg(view: DataView): PictureSize | null {
  // A frame header is read up to at + 8, which this bound keeps inside the view.
  for (let at = 2; at + 9 < view.byteLength; ) {
    const marker = view.getUint8(at + 1);
    // Any number of fill bytes may stand before a marker.
    if (view.getUint8(at) !== 0xff || marker === 0xff) at += 1;
    else if (standsAlone(marker)) at += 2;
    else if (isFrameHeader(marker)) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
    else if (view.getUint16(at + 2) < 2) return null;
    else at += view.getUint16(at + 2) + 2;
  }
  return null;
}
