import { unreadable } from '../../network/contractReaders.ts';

/** Every segment names something: none is empty, climbs up, or hides a separator behind an escape. */
export function hasSafePathSegments(path: string): boolean {
  return path.startsWith('/') && path.slice(1).split('/').every(isSafeSegment);
}

function isSafeSegment(segment: string): boolean {
  try {
    const plain = decodeURIComponent(segment);
    return plain !== '' && plain !== '.' && plain !== '..' && !/[/\\\p{Cc}]/u.test(plain);
  } catch {
    return false;
  }
}

/** A path that the server names for later requests must stay on that server, below the address of its API. */
export function relativeEndpointPath(text: string): string {
  const path = text.trim();
  const isSafe = hasSafePathSegments(path) && !/[?#]|%2e|%2f|%5c/i.test(path);
  return isSafe ? path : unreadable(`${text} must be a safe relative endpoint path.`);
}
