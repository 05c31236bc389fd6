/** In letters, if everything in it were written out as often as it is drawn. A drawn face has some thousands. */
const longestDrawing = 300_000;
const shortestTag = '<g/>'.length;

/** Without any space, and with each letter as itself. */
const hidesWhatItDraws = [
  // A drawing has no size of its own, but a picture in it has. Entities may write any word, and the others any letter.
  /data:|<!entity|\\|#[^"'()#]*%[2-7][\da-f]/i,
  // These draw what they hold once more at each corner, tile or place.
  /<([\w.-]+:)?(marker|pattern|foreignobject|feimage)/i,
  // A mask may come from what is around a shape, or only after a while.
  /inherit|var\(|attributename=.(mask|clip-path|[\w:]*href)/i,
];
/** Such a name may stand in a reference in other letters. */
const oddName = /^\s|["'()%#]|\s$/;

/** A kilobyte can become a hundred million shapes, and whoever sees such a face has an app that stands still. */
export function drawsTooMuch(drawing: string): boolean {
  if (drawing.length > longestDrawing) return true;
  const letters = drawing
    .replace(/&#(x?)([\da-f]+);/gi, (_, hex, code) => String.fromCharCode(parseInt(code, hex ? 16 : 10)))
    .replace(/\s/g, '');
  if (hidesWhatItDraws.some((words) => words.test(letters))) return true;
  const page = new DOMParser().parseFromString(drawing, 'image/svg+xml');
  if ([...page.querySelectorAll('[id]')].some(({ id }) => oddName.test(id))) return true;
  // A style may give one to every shape.
  const styles = [...page.querySelectorAll('style')];
  if (styles.some(({ textContent }) => /mask|clip-path/i.test(textContent))) return true;

  // Whatever names another part, such as a copy or what has a mask, draws all of that once more.
  const parts: Node[] = [page];
  let length = 0;
  for (const part of parts) {
    const words =
      part instanceof Element
        ? [...part.attributes].map(({ value }) => value).join('"')
        : (part.nodeValue ?? '');
    length += words.length;
    for (const inside of part.childNodes) parts.push(inside);
    for (const [, id = ''] of words.matchAll(/#([^"'()]+)/g)) {
      const named = page.getElementById(id.trim());
      if (named) parts.push(named);
    }
    if (length + parts.length * shortestTag > longestDrawing) return true;
  }
  return false;
}
