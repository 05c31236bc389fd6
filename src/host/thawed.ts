/** What was pressed while the page was frozen comes right after that. */
const comesWithin = 1_000;

let thawedAt = Number.NEGATIVE_INFINITY;

/** Phones freeze a page in a pocket, for hours at times, and then hand it all that has come for it since. */
export const hasJustThawed = (): boolean => performance.now() < thawedAt + comesWithin;

if (typeof document !== 'undefined') {
  document.addEventListener('freeze', () => {
    thawedAt = Number.POSITIVE_INFINITY;
  });
  document.addEventListener('resume', () => {
    thawedAt = performance.now();
  });
}
