import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';

const origin = 'https://corvane.localhost:8443';
const listeners = new Map<string, (event: unknown) => void>();
const network = vi.fn<(request: string | { url: string }) => Promise<Response>>();

/** In Node, a request needs a whole address. */
class AskedFile {
  readonly path: string;
  constructor(path: string) {
    this.path = path;
  }
}

/** What the browser keeps for the app: one version of it. */
const kept = new Map<string, string>();
const cache = {
  match: async (path: string) => (kept.has(path) ? new Response(kept.get(path)) : undefined),
  add: async ({ path }: AskedFile) => void kept.set(path, `kept ${path}`),
  put: async (path: string, response: Response) => void kept.set(path, await response.text()),
};

beforeAll(async () => {
  vi.stubGlobal('built', {
    entry: '/assets/index-1.js',
    files: { '/deviceTheme.js': 'sha256-1', '/assets/index-1.js': 'sha256-2' },
  });
  vi.stubGlobal('self', { addEventListener: listeners.set.bind(listeners) });
  vi.stubGlobal('location', { origin });
  vi.stubGlobal('caches', { open: async () => cache, keys: async () => ['corvane-app:/assets/index-1.js'] });
  vi.stubGlobal('fetch', network);
  vi.stubGlobal('Request', AskedFile);
  await import('./serviceWorker.ts');
  network.mockResolvedValue(new Response('<script src="/assets/index-1.js">'));
  await new Promise((waitUntil) => listeners.get('install')?.({ waitUntil }));
});
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The worker's answer; undefined when it leaves the request to the browser. */
function open(path: string, mode = 'navigate'): Promise<Response> | undefined {
  let answer: Promise<Response> | undefined;
  listeners.get('fetch')?.({
    request: { method: 'GET', mode, url: new URL(path, origin).href },
    respondWith: (response: Promise<Response>) => {
      answer = response;
    },
    waitUntil() {},
  });
  return answer;
}

it.each([
  ['a download', '/downloads/corvane-1.6.apk', 'navigate'],
  ['a page of the server', '/api/customer/v1/export', 'navigate'],
  ['a page that somebody else put there', '/wiki/', 'navigate'],
  ['what the app asks the server', '/api/customer/v1/config', 'cors'],
  ['another server', 'https://other.localhost:8443/', 'navigate'],
  ['the same server at another port', 'https://corvane.localhost:8444/assets/index-1.js', 'no-cors'],
])('leaves %s to the browser', (_what, path, mode) => {
  expect(open(path, mode)).toBeUndefined();
});

it('waits once in a dead spot, and not for each file again', async () => {
  network.mockReturnValue(new Promise(() => {}));
  const page = open('/ptt');
  await vi.advanceTimersByTimeAsync(3_000);
  expect(await (await page)?.text()).toContain('/assets/index-1.js');
  expect(await (await open('/deviceTheme.js', 'no-cors'))?.text()).toBe('kept /deviceTheme.js');

  network.mockImplementation(async () => new Response('newest'));
  expect(await (await open('/ptt'))?.text()).toBe('newest');
  expect(await (await open('/deviceTheme.js', 'no-cors'))?.text()).toBe('newest');
});
