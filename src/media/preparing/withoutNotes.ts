import { formatOf, standsAt } from './headerBytes.ts';
import { turnNote } from './turnNote.ts';

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * The pieces of a picture that are needed to show it, not encoded anew: without where, when and with what it was
 * taken, and without what follows its end. Null where that can't be told.
 */
export function withoutNotes(bytes: Bytes): Bytes[] | null {
  const format = formatOf(bytes);
  if (format === 'jpeg') return ofJpeg(bytes);
  if (format === 'png') return ofPng(bytes);
  if (format === 'webp') return ofWebp(bytes);
  // No camera makes one.
  return format === 'gif' ? [bytes] : null;
}

const viewOf = (bytes: Bytes) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
const bytesOf = (letters: string) => Uint8Array.from(letters, (letter) => letter.charCodeAt(0));

function joined(...parts: Uint8Array[]): Bytes {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

const startOfScan = 0xda;
const endOfPicture = 0xd9;
const comment = 0xfe;
/** Of what programs may add under these markers, only the shape of a dot and the colours are needed. */
const neededInJpeg = new Map([
  [0xe0, 'JFIF\0'],
  [0xe2, 'ICC_PROFILE\0'],
  [0xee, 'Adobe'],
]);

function isNoteInJpeg(marker: number, content: Bytes): boolean {
  const needed = neededInJpeg.get(marker);
  return marker === comment || (marker >> 4 === 0xe && !(needed && standsAt(content, 0, needed)));
}

function ofJpeg(bytes: Bytes): Bytes[] | null {
  const view = viewOf(bytes);
  const kept = [bytes.subarray(0, 2)];
  for (let at = 2; at + 4 <= bytes.length; ) {
    const marker = view.getUint8(at + 1);
    if (view.getUint8(at) !== 0xff) return null;
    if (marker === endOfPicture) break;
    if (marker === 0xff) {
      at += 1;
      continue;
    }
    const end = at + 2 + view.getUint16(at + 2);
    const content = bytes.subarray(at + 4, end);
    const next = marker === startOfScan ? endOfScan(bytes, end) : end;
    if (standsAt(content, 0, 'Exif\0\0')) kept.push(turnInJpeg(content));
    else if (!isNoteInJpeg(marker, content)) kept.push(bytes.subarray(at, next));
    at = next;
  }
  return [...kept, Uint8Array.of(0xff, endOfPicture)];
}

function turnInJpeg(exif: Bytes): Bytes {
  const turn = turnNote(exif);
  return turn.length > 0
    ? joined(Uint8Array.of(0xff, 0xe1, 0, 8 + turn.length), bytesOf('Exif\0\0'), turn)
    : turn;
}

/** In a scan, a marker is what is neither an escaped 0xff nor a point to restart from. */
function endOfScan(bytes: Bytes, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const next = bytes[at + 1] ?? 0;
    if (next !== 0 && (next < 0xd0 || next > 0xd7)) return at;
  }
  return bytes.length;
}

/** Of the chunks that a reader may skip. Those that it may not begin with a capital. */
const neededInPng = /^([A-Z]|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|sBIT|bKGD|pHYs|acTL|fcTL|fdAT)/;

function ofPng(bytes: Bytes): Bytes[] {
  const view = viewOf(bytes);
  const kept = [bytes.subarray(0, 8)];
  for (let at = 8; at + 12 <= bytes.length; ) {
    const end = at + 12 + view.getUint32(at);
    const name = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    if (name === 'eXIf') kept.push(turnInPng(bytes.subarray(at + 8, end - 4)));
    else if (neededInPng.test(name)) kept.push(bytes.subarray(at, end));
    if (name === 'IEND') break;
    at = end;
  }
  return kept;
}

function turnInPng(exif: Bytes): Bytes {
  const turn = turnNote(exif);
  if (turn.length === 0) return turn;
  const named = joined(bytesOf('eXIf'), turn);
  return joined(word(turn.length), named, word(crc32(named)));
}

function word(value: number, isLittle = false): Bytes {
  const view = new DataView(new ArrayBuffer(4));
  view.setUint32(0, value, isLittle);
  return new Uint8Array(view.buffer);
}

function crc32(bytes: Bytes): number {
  let crc = -1;
  for (const byte of bytes) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
  }
  return ~crc >>> 0;
}

const neededInWebp = ['VP8X', 'VP8 ', 'VP8L', 'ALPH', 'ANIM', 'ANMF', 'ICCP'];
const hasExif = 8;
const hasXmp = 4;

function ofWebp(bytes: Bytes): Bytes[] {
  const view = viewOf(bytes);
  const kept = [bytesOf('WEBP')];
  let turn: Bytes = new Uint8Array();
  const end = Math.min(8 + view.getUint32(4, true), bytes.length);
  for (let at = 12; at + 8 <= end; ) {
    const size = view.getUint32(at + 4, true);
    const next = at + 8 + size + (size % 2);
    if (standsAt(bytes, at, 'EXIF')) turn = turnNote(bytes.subarray(at + 8, at + 8 + size));
    else if (neededInWebp.some((name) => standsAt(bytes, at, name))) kept.push(bytes.subarray(at, next));
    at = next;
  }
  if (turn.length > 0) kept.push(bytesOf('EXIF'), word(turn.length, true), turn);
  const content = joined(...kept);
  // Only a file with such a head may have notes, and it says there which.
  if (standsAt(content, 4, 'VP8X'))
    content[12] = ((content[12] ?? 0) & ~(hasExif | hasXmp)) | (turn.length > 0 ? hasExif : 0);
  return [bytesOf('RIFF'), word(content.length, true), content];
}
