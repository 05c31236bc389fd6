import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** Of a session, of its renewal, and for the voice service. */
export function newToken(kind: 'cvses' | 'cvref' | 'cvrtc'): string {
  return `${kind}_${randomBytes(32).toString('base64url')}`;
}

export const hashOf = (token: string): string => createHash('sha256').update(token).digest('hex');

/** Takes as long for a near miss as for nonsense, and for somebody who has no secret at all. */
export function isTheSecret(typed: string, secret: string | null | undefined): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest();
  return timingSafeEqual(digest(typed), digest(secret ?? '')) && Boolean(secret);
}
