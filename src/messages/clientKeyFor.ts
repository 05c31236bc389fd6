/** Lets the server tell one send from another, and know a send that comes again. */
export function clientKeyFor(text: string, number: number): string {
  const microseconds = Math.floor((performance.timeOrigin + performance.now()) * 1000);
  const hash = [...text].reduce((sum, letter) => (sum * 31 + (letter.codePointAt(0) ?? 0)) >>> 0, 0);
  return `${microseconds}-${number}-${hash}`;
}
