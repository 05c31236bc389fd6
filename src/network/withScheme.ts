/** An address that names no scheme is meant as https. */
export function withScheme(address: string): string {
  return address.includes('://') ? address : `https://${address}`;
}
