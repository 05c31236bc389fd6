import { readFileSync } from 'node:fs';

const page = readFileSync(new URL('../docs/serving.md', import.meta.url), 'utf8');

/** The policies for the app's pages, as the page for operators has them: for servers of any name, and for one's own. */
export const printedPolicies = page.match(/default-src [^"\n]*/g) ?? [];
