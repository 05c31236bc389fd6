/** The server's word for a role, as people read it. */
export function prettyRole(role: string): string {
  const words = role.replaceAll('_', ' ').trim();
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : 'Member';
}
