import { readText } from '../readers.ts';

/** A picture that the host has sent in Base64. */
export function readJpeg(value: unknown): Blob | null {
  const base64 = readText(value);
  if (!base64) return null;
  try {
    return new Blob([Uint8Array.from(atob(base64), (one) => one.charCodeAt(0))], { type: 'image/jpeg' });
  } catch {
    return null;
  }
}
