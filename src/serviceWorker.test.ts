/*
 * Loads the worker in Node against in-memory caches, windows and network, and sends it events
 * through the listeners it registers. A first install fills the caches before the tests, and these
 * carry over from one test to the next unless a test clears them. Work that the worker goes on
 * with after its answer is gathered in a list, which a test awaits before it looks at the caches.
 * Timers are fake, so the waiting times are checked to the millisecond.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

const origin = 'https://corvane.localhost:8443';
const listeners = new Map<string, (event: unknown) => void>();
/**
 * Answers the worker's own fetch calls, such as those for the page and the picture. Files that a
 * cache adds go through fetchFile instead, so the two can fail separately.
 */
const network = vi.fn<(request: string | { url: string }) => Promise<Response>>();

/** In Node, a request needs a whole address. */
class AskedFile {
  readonly path: string;
  constructor(path: string) {
    this.path = path;
  }
}

/** Fails, or never ends, for a file that does not come. */
let fetchFile = async (_path: string): Promise<void> => {};

/** What the browser keeps for the app, by the names of its caches. */
const kept = new Map<string, Map<string, string>>();
/**
 * It names the entry script of the build below, by which the worker recognises a page of its own
 * version.
 */
const page1 = '<script src="/assets/index-1.js">';
const caches = {
  keys: async () => [...kept.keys()],
  async open(name: string) {
    const files = kept.get(name) ?? new Map<string, string>();
    kept.set(name, files);
    return {
      // A new Response for each match, since a body can be read only once.
      match: async (path: string) => (files.has(path) ? new Response(files.get(path)) : undefined),
      add: async ({ path }: AskedFile) => {
        await fetchFile(path);
        // The text tells a kept file from one that came over the network.
        files.set(path, `kept ${path}`);
      },
      put: async (path: string, response: Response) => void files.set(path, await response.text()),
      delete: async (path: string) => files.delete(path),
    };
  },
  delete: async (name: string) => kept.delete(name),
};
let windows: { id: string; url: string }[] = [];
/**
 * With active at null the installing worker is the first one; with an object there, it is a newer
 * one.
 */
const registration = { installing: null, active: null as object | null };

/**
 * The promise's own resolve serves as waitUntil, so awaiting this awaits the worker's work and
 * passes on its rejection.
 */
const install = () => new Promise((waitUntil) => listeners.get('install')?.({ waitUntil }));

beforeAll(async () => {
  vi.stubGlobal('built', {
    entry: '/assets/index-1.js',
    files: {
      '/beforeTheApp.js': 'sha256-1',
      '/icon.svg': null,
      '/assets/alert-1.wav': 'sha256-2',
      '/assets/index-1.js': 'sha256-3',
      '/assets/sqlite3-1.wasm': 'sha256-4',
    },
  });
  vi.stubGlobal('self', {
    addEventListener: listeners.set.bind(listeners),
    clients: { get: async () => undefined, matchAll: async () => windows, claim: async () => {} },
    registration,
  });
  // Without a search part the worker is not the one for videos only, so it keeps the app's files.
  vi.stubGlobal('location', { origin });
  vi.stubGlobal('caches', caches);
  vi.stubGlobal('fetch', network);
  vi.stubGlobal('Request', AskedFile);
  // Imported after the globals are set, because the module reads built and location and registers
  // its listeners while it loads.
  await import('./serviceWorker.ts');
  network.mockResolvedValue(new Response(page1));
  await install();
});
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Emptied with splice(0) when awaited, so that no test waits for the work of an earlier one.
 */
const underWay: Promise<unknown>[] = [];

/** The worker's answer; undefined when it leaves the request to the browser. */
function open(path: string, mode = 'navigate'): Promise<Response> | undefined {
  let answer: Promise<Response> | undefined;
  listeners.get('fetch')?.({
    request: { method: 'GET', mode, url: new URL(path, origin).href },
    resultingClientId: 'this',
    respondWith: (response: Promise<Response>) => {
      answer = response;
    },
    waitUntil: (work: Promise<unknown>) => void underWay.push(work),
  });
  // Already set here if the worker answers at all, since its listener calls respondWith before it
  // returns.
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
  // The worker's whole patience for the page. After it the kept page is served, and the next file
  // comes from the cache without asking a network that would not answer.
  await vi.advanceTimersByTimeAsync(3_000);
  expect(await (await page)?.text()).toContain('/assets/index-1.js');
  expect(await (await open('/beforeTheApp.js', 'no-cors'))?.text()).toBe('kept /beforeTheApp.js');

  // A page from the network ends that state, so the file beside it is fetched again too.
  network.mockImplementation(async () => new Response('newest'));
  expect(await (await open('/ptt'))?.text()).toBe('newest');
  expect(await (await open('/beforeTheApp.js', 'no-cors'))?.text()).toBe('newest');
});

it.each([
  [
    'a newer version was withdrawn',
    () => kept.set('corvane-app:/assets/index-2.js', new Map([['/', 'withdrawn']])),
  ],
  ['the browser has lost what it kept', () => kept.clear()],
])('opens the version that was served last without a network, also after %s', async (_what, happens) => {
  happens();
  // As the newer version left it when it was kept.
  kept.get('corvane-app:/assets/index-1.js')?.delete('/');
  network.mockImplementation(async () => new Response(page1));
  await open('/ptt');
  // The files must be kept before the network fails below, or there would be no page to open.
  await Promise.all(underWay.splice(0));
  network.mockRejectedValue(new TypeError('Failed to fetch'));
  expect(await (await open('/ptt'))?.text()).toBe(page1);
  expect(await (await open('/beforeTheApp.js', 'no-cors'))?.text()).toBe('kept /beforeTheApp.js');
});

it('keeps no version that only a later one has replaced, unless another window may have it open', async () => {
  const names = [1, 2, 3].map((version) => `corvane-app:/assets/index-${version}.js`);
  for (const name of names) kept.set(name, new Map());
  // The second version has a page and so opens offline, the third is named by the page served
  // below, and the first has neither.
  kept.get(names[1] ?? '')?.set('/', 'kept last');
  network.mockImplementation(async () => new Response('<script src="/assets/index-3.js">'));
  const thisOne = { id: 'this', url: `${origin}/ptt` };
  const reload = async () => {
    await open('/ptt');
    await Promise.all(underWay.splice(0));
    return [...kept.keys()];
  };
  windows = [thisOne, { id: 'other', url: `${origin}/chat` }];
  expect(await reload()).toEqual(names);
  windows = [thisOne, { id: 'unseen', url: `${origin}/unseen.html` }];
  expect(await reload()).toEqual(names.slice(1));
});

it('takes over without removing an earlier version that has been served again since', async () => {
  // The names index-00 and index-01 both differ from the worker's own index-1, so both are other
  // versions to it. The one with a page stays.
  const [again, older] = [0, 1].map((version) => `corvane-app:/assets/index-0${version}.js`);
  kept.clear();
  for (const name of [again, older]) kept.set(String(name), new Map());
  kept.get(String(again))?.set('/', 'served again');
  await new Promise((waitUntil) => listeners.get('activate')?.({ waitUntil }));
  expect([...kept.keys()]).toEqual([again]);
  network.mockRejectedValue(new TypeError('Failed to fetch'));
  expect(await (await open('/ptt'))?.text()).toBe('served again');
});

describe('where a file does not come', () => {
  const refuse = (refused: string) => {
    fetchFile = async (path) => {
      if (path.endsWith(refused)) throw new TypeError('Failed to fetch');
    };
  };
  // The page is put in last, so a cache that has it has the files it needs.
  const opensOffline = () => [...kept.values()].some((files) => files.has('/'));
  beforeEach(() => {
    kept.clear();
    network.mockImplementation(async () => new Response(page1));
  });
  afterEach(() => {
    fetchFile = async () => {};
    registration.active = null;
  });

  it('the first worker is there all the same, and the next start asks for the rest', async () => {
    refuse('.wasm');
    await install();
    expect(opensOffline()).toBe(false);
    const asked: string[] = [];
    fetchFile = async (path) => void asked.push(path);
    await open('/ptt');
    await Promise.all(underWay.splice(0));
    // The sound and the entry script were kept by the first try and are not asked for again.
    // /beforeTheApp.js is, since its name says nothing about its content, and the picture does not
    // come through fetchFile.
    expect([opensOffline(), asked]).toEqual([true, ['/beforeTheApp.js', '/assets/sqlite3-1.wasm']]);
  });

  it('the first worker waits for 8 s at most', async () => {
    fetchFile = () => new Promise(() => {});
    const isThere = vi.fn();
    void install().then(isThere);
    await vi.advanceTimersByTimeAsync(7_999);
    expect(isThere).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(isThere).toHaveBeenCalled();
  });

  it('a newer worker leaves the one before it in its place, unless it lacks no more than a sound', async () => {
    registration.active = {};
    refuse('.wasm');
    // With a worker already active the failure is passed on, and the browser drops the newer one.
    await expect(install()).rejects.toThrow('Failed to fetch');
    // That try has kept the sound.
    kept.clear();
    refuse('.wav');
    await install();
    expect(opensOffline()).toBe(true);
  });
});
