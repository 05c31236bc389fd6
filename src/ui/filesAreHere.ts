import { inAndroidHost } from '../host/inAndroidHost.ts';

const [, chromium] = /Chrome\/(\d+)/.exec(globalThis.navigator?.userAgent ?? '') ?? [];
/** The host's files are part of the app, and none gets lost. */
const keepsFailures = Number(chromium) < 156 && !inAndroidHost;
const fetched = new Map<string, Promise<void>>();

/**
 * Until 156, Chromium keeps a failed `import()` for the life of its page, and every further try is idle. So there all
 * files of a part are fetched before it is imported, and what gets lost can be asked for again. The build puts this
 * before each `import()`. Once `oldestChromium` is 156, nobody needs it.
 */
export async function filesAreHere(files: readonly string[] = []): Promise<void> {
  if (keepsFailures) await Promise.all(files.map(fetchOnce));
}

function fetchOnce(file: string): Promise<void> {
  const known = fetched.get(file);
  if (known) return known;
  const coming = fetchWhole(file);
  fetched.set(file, coming);
  coming.catch(() => fetched.delete(file));
  return coming;
}

async function fetchWhole(file: string): Promise<void> {
  const answer = await fetch(`/${file}`);
  // The browser keeps only what was read to its end.
  await answer.blob();
  // Some servers answer with their page where a file is not there yet.
  const isPage = answer.headers.get('content-type')?.startsWith('text/html');
  if (!answer.ok || isPage) throw new Error(`${file} was answered with status ${answer.status}.`);
}
