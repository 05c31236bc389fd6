/** Other clients write an emoji as its code points: "[e:1f44d_1f3fd]". This app only reads them. */
const marker = /\[e:([a-zA-Z0-9_]+)\]/g;

const keycap = 0x20e3;
const keycapBases = [...'#*0123456789'].map((character) => character.charCodeAt(0));
const singles = [0xa9, 0xae, 0x200d, 0x203c, 0x2049, keycap, 0x2122, 0x2139, 0x3297, 0x3299, 0xfe0e, 0xfe0f];
const ranges = [
  [0x1f000, 0x1faff],
  [0x1fc00, 0x1fffd],
  [0x2190, 0x21ff],
  [0x2300, 0x23ff],
  [0x25a0, 0x27bf],
  [0x2900, 0x297f],
  [0x2b00, 0x2bff],
  [0x3030, 0x303d],
  [0xe0020, 0xe007f],
] as const;

/** Null for anything but emoji, so that a marker cannot smuggle in letters or control characters. */
export function emojiFromMarkerId(id: string): string | null {
  const points = id.split('_').map((part) => (/^[0-9a-f]+$/i.test(part) ? Number.parseInt(part, 16) : -1));
  const belongs = (point: number) =>
    singles.includes(point) ||
    ranges.some(([first, last]) => point >= first && point <= last) ||
    (keycapBases.includes(point) && points.includes(keycap));
  return points.every(belongs) ? points.map((point) => String.fromCodePoint(point)).join('') : null;
}

/** A marker that stands for no emoji stays as it was written. */
export function withEmojiForMarkers(text: string): string {
  return text.replace(marker, (written, id: string) => emojiFromMarkerId(id) ?? written);
}
