import { gzipSync } from 'node:zlib';
import type { Page, Response } from 'playwright-core';

/** From now on, each script that the page fetches, by its name and with its compressed size in KB. */
export function scriptSizes(page: Page): () => Promise<[name: string, size: number][]> {
  const scripts: Response[] = [];
  page.on('response', (response) => {
    if (response.request().resourceType() === 'script') scripts.push(response);
  });
  const sizeOf = async (script: Response): Promise<[string, number]> => [
    new URL(script.url()).pathname,
    gzipSync(await script.body()).length / 1000,
  ];
  return () => Promise.all(scripts.map(sizeOf));
}
