import { standsAt } from './headerBytes.ts';

const orientation = 0x0112;
const entryBytes = 12;

/** Of all that a camera notes in its EXIF block, how it was held. Empty for a picture that is stored upright. */
export function turnNote(exif: Uint8Array): Uint8Array<ArrayBuffer> {
  const turn = turnIn(exif.subarray(standsAt(exif, 0, 'Exif\0\0') ? 6 : 0));
  if (turn < 2 || turn > 8) return new Uint8Array();
  const note = new DataView(new ArrayBuffer(26));
  // Big-endian, with a table of one entry, which is one short number.
  const words = [0x4d4d, 42, 0, 8, 1, orientation, 3, 0, 1, turn];
  for (const [place, word] of words.entries()) note.setUint16(2 * place, word);
  return new Uint8Array(note.buffer);
}

function turnIn(tiff: Uint8Array): number {
  const view = new DataView(tiff.buffer, tiff.byteOffset, tiff.length);
  const isLittle = standsAt(tiff, 0, 'II');
  const table = tiff.length < 8 ? tiff.length : view.getUint32(4, isLittle);
  if (table + 2 > tiff.length) return 0;
  const entries = view.getUint16(table, isLittle);
  const end = Math.min(table + 2 + entries * entryBytes, tiff.length);
  for (let at = table + 2; at + entryBytes <= end; at += entryBytes)
    if (view.getUint16(at, isLittle) === orientation) return view.getUint16(at + 8, isLittle);
  return 0;
}
