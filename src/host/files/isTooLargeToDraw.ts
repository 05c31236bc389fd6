import { objectAddressOf } from './objectAddressOf.ts';

/** In a drawing. Copies of copies multiply: 54 of them can make ten million shapes. */
const mostCopies = 16;

/**
 * Whether a received picture takes more than so many megapixels once it is unpacked: 31 KB can become a gigabyte, on
 * which the whole page waits. The browser reads that from the file's head, and unpacks only what is drawn.
 */
export async function isTooLargeToDraw(picture: Blob, mostMegapixels: number): Promise<boolean> {
  if (picture.type.includes('svg')) {
    const drawing = await picture.text();
    return holdsAFile(drawing) || (drawing.match(/<([\w.-]+:)?use\b/g)?.length ?? 0) > mostCopies;
  }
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

/** A drawing has no size of its own, but a picture in it has, and nothing tells that before it is drawn. */
function holdsAFile(drawing: string): boolean {
  const letters = drawing
    .replace(/&#(x?)([\da-f]+);/gi, (_, hex, code) => String.fromCharCode(parseInt(code, hex ? 16 : 10)))
    .replace(/\s/g, '');
  // Styles may write any letter with a backslash, and entities any word.
  return /data:|\\|<!entity/i.test(letters);
}
