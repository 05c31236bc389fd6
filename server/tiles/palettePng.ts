import { crc32, deflateSync } from 'node:zlib';

/** A square picture whose pixels are places in a list of colours, each written as 0xrrggbb. */
export function palettePng(size: number, palette: number[], pixels: Uint8Array): Buffer {
  // Each row begins with a byte that says "not filtered".
  const rows = Buffer.alloc(size * (size + 1));
  for (let row = 0; row < size; row++)
    rows.set(pixels.subarray(row * size, (row + 1) * size), row * (size + 1) + 1);
  const eightBitsFromAPalette = Buffer.from([8, 3, 0, 0, 0]);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', Buffer.concat([word(size), word(size), eightBitsFromAPalette])),
    chunk('PLTE', Buffer.concat(palette.map((colour) => word(colour).subarray(1)))),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type), data]);
  return Buffer.concat([word(data.length), named, word(crc32(named))]);
}

function word(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}
