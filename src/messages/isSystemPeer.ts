/** A server may name each of its systems as a peer ("system:dispatch"); here they all write in one thread. */
export function isSystemPeer(word: string): boolean {
  return word === 'system' || word.startsWith('system:');
}
