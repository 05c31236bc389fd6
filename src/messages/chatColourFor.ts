const colours = new Map([
  ['slate', '#94a3b8'],
  ['blue', '#60a5fa'],
  ['green', '#4ade80'],
  ['amber', '#fbbf24'],
  ['red', '#f87171'],
  ['purple', '#a78bfa'],
  ['teal', '#2dd4bf'],
  ['pink', '#f472b6'],
]);

/** The CSS colour that a manager chose for a chat, or null for a word that this app does not know. */
export function chatColourFor(word: string): string | null {
  return colours.get(word.trim().toLowerCase()) ?? null;
}
