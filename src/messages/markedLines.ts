/** Of a text that begins with `marker`: the words after it on the first line, and the second line. */
export function markedLines(text: string, marker: string): { words: string[]; secondLine: string } | null {
  const [first = '', second = ''] = text.trimStart().split('\n', 2);
  if (!first.startsWith(marker)) return null;
  return { words: first.trim().split(/\s+/).slice(1), secondLine: second.trim() };
}
