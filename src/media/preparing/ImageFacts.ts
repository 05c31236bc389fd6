import { formatOf, type ImageFormat, standsAt } from './headerBytes.ts';

/** What the first bytes of a picture say about it. */
export interface ImageFacts {
  readonly format: ImageFormat;
  readonly animated: boolean;
  /** It could be: only its pixels say whether it is. */
  readonly transparent: boolean;
}

const plain = { animated: false, transparent: false };
const pngChunksWithin = 4096;
const gifFrameMark = 0x2c;

export const ImageFacts = {
  read(bytes: Uint8Array): ImageFacts {
    const format = formatOf(bytes);
    if (format === 'png') return { format, ...ofPng(bytes) };
    if (format === 'gif') return { format, ...ofGif(bytes) };
    return { format, ...(format === 'webp' ? ofWebp(bytes) : plain) };
  },
};

function ofPng(bytes: Uint8Array) {
  const start = String.fromCharCode(...bytes.subarray(0, pngChunksWithin));
  const colourType = bytes[25];
  return {
    animated: start.includes('acTL'),
    transparent: colourType === 4 || colourType === 6 || start.includes('tRNS'),
  };
}

/** It errs towards "animated", which only keeps a picture as it is. */
function ofGif(bytes: Uint8Array) {
  const first = bytes.indexOf(gifFrameMark, 13);
  return {
    animated: first >= 0 && bytes.includes(gifFrameMark, first + 1),
    transparent: bytes.some(
      (byte, at) => byte === 0x21 && standsAt(bytes, at + 1, '\xf9\x04') && hasBit(bytes[at + 3], 1),
    ),
  };
}

function ofWebp(bytes: Uint8Array) {
  if (standsAt(bytes, 12, 'VP8X'))
    return { animated: hasBit(bytes[20], 2), transparent: hasBit(bytes[20], 16) };
  return { animated: false, transparent: standsAt(bytes, 12, 'VP8L') && hasBit(bytes[24], 16) };
}

const hasBit = (byte: number | undefined, bit: number) => ((byte ?? 0) & bit) !== 0;
