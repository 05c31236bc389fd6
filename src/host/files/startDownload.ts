import { objectAddressOf } from './objectAddressOf.ts';

/** The browser may first ask where to put it. */
const longestStart = 60_000;

/** Gives a file to the browser's downloads. A page never learns what became of it. */
export function startDownload(file: Blob, name: string): void {
  const { address, release } = objectAddressOf(file);
  Object.assign(document.createElement('a'), { href: address, download: name }).click();
  setTimeout(release, longestStart);
}
