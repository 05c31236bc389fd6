import { withoutNotes } from '../preparing/withoutNotes.ts';

/** Null for a format whose notes can't be cut. A copy that can't be opened makes it fail. */
export async function copyWithoutNotes(picture: Blob): Promise<Blob | null> {
  const kept = withoutNotes(new Uint8Array(await picture.arrayBuffer()));
  if (!kept) return null;
  const copy = new Blob(kept, { type: picture.type });
  (await createImageBitmap(copy)).close();
  return copy;
}
