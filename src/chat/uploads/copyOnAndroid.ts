import type { OutgoingAttachment } from './sendAttachment.ts';

/**
 * What is sent of it: itself, or on Android the copy of a document. What Android says of one from a cloud changes once it
 * was read, and the browser sends no file that has changed. So it is read only once. Null for one that can't be read.
 */
export async function copyOnAndroid(
  { kind, file }: OutgoingAttachment,
  signal: AbortSignal,
): Promise<Blob | null> {
  if (kind !== 'file' || !(file instanceof File) || !/\bAndroid\b/.test(navigator.userAgent)) return file;
  try {
    // Piece by piece: whole, it would have to fit into the page's memory.
    const pieces = file.stream().pipeThrough(new TransformStream(), { signal });
    return await new Response(pieces, { headers: { 'Content-Type': file.type } }).blob();
  } catch {
    return null;
  }
}
