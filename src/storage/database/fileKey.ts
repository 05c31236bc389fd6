const saltLength = 16;

/**
 * The key that SQLCipher makes of a password, for the file that begins with these bytes (none: a new file). The
 * database would work it out by itself, in several times the time that the browser needs, and the channel list waits.
 */
export async function fileKey(password: string, file: Uint8Array): Promise<string> {
  const salt =
    file.length >= saltLength
      ? file.slice(0, saltLength)
      : crypto.getRandomValues(new Uint8Array(saltLength));
  const secret = new TextEncoder().encode(password);
  const key = await crypto.subtle.deriveBits(
    { name: 'PBKDF2', hash: 'SHA-512', salt, iterations: 256_000 },
    await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits']),
    256,
  );
  const bytes = [...new Uint8Array(key), ...salt];
  return `raw:${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}
