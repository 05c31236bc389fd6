/** So much of a text as there is room for. In characters, so that no emoji is cut in half. */
export function beginningOf(text: string, most: number): string {
  const [start] = new RegExp(`^.{${most}}(?=.)`, 'su').exec(text) ?? [];
  return start === undefined ? text : `${start.trimEnd()}…`;
}
