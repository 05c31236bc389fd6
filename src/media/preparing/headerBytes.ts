/** Whether these letters, one a byte, stand at that place. */
export function standsAt(bytes: Uint8Array, at: number, letters: string): boolean {
  // Past the end a byte is undefined and equals no letter, so a header cut short gives false.
  return [...letters].every((letter, index) => bytes[at + index] === letter.charCodeAt(0));
}

export type ImageFormat = 'unknown' | 'jpeg' | 'png' | 'gif' | 'webp';

export function formatOf(bytes: Uint8Array): ImageFormat {
  if (standsAt(bytes, 0, '\x89PNG')) return 'png';
  if (standsAt(bytes, 0, 'GIF')) return 'gif';
  // RIFF also holds sound and film, so the name at byte 8 decides.
  if (bytes.length >= 16 && standsAt(bytes, 0, 'RIFF') && standsAt(bytes, 8, 'WEBP')) return 'webp';
  return standsAt(bytes, 0, '\xff\xd8') ? 'jpeg' : 'unknown';
}
