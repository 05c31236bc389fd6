/** Eight hexadecimal digits (FNV-1a), the same for the same text on every run. It hides nothing. */
export function shortHash(text: string): string {
  let hash = 2166136261;
  for (const byte of new TextEncoder().encode(text)) hash = Math.imul(hash ^ byte, 16777619) >>> 0;
  return hash.toString(16).padStart(8, '0');
}
