/*
 * Talks to a practice server from outside, over real HTTPS and sockets, and compares what comes
 * back with what its fields and methods were told to do. A fresh server on a free port starts
 * before each test and stops after it, so nothing a test changes reaches the next one. Requests go
 * to whichever server the shared variable holds at that moment, and a restart swaps it.
 * Disturbances wait in a queue that requests use up, so in those tests the number and order of
 * requests matter as much as what they ask.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { verifyAsync } from '@noble/ed25519';
import axios, { type AxiosRequestConfig } from 'axios';
import { io } from 'socket.io-client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { manifestPath } from './organisation/manifest.ts';
import { PracticeServer, type PracticeServerOptions } from './PracticeServer.ts';

const api = '/api/customer/v1';
let server: PracticeServer;

/**
 * The old server stops first, so that its port can be taken again. The given options come last and
 * win over port 0, which is how a test restarts on a fixed port.
 */
async function restart(options: PracticeServerOptions = {}) {
  await server.stop();
  server = await PracticeServer.start({ port: 0, ...options });
}

/**
 * No status makes axios throw, so a refusal is read like any other answer and a rejected promise
 * means that the connection itself failed.
 */
function ask(path: string, config: AxiosRequestConfig = {}) {
  return axios(server.origin + path, { httpsAgent: server.agent, validateStatus: () => true, ...config });
}

beforeEach(async () => {
  server = await PracticeServer.start({ port: 0 });
});
afterEach(() => server.stop());

describe('the manifest', () => {
  const bytes = (text: string) => new Uint8Array(Buffer.from(text, 'base64url'));

  async function isGenuine() {
    // The signature can't cover itself, so it is taken out and the rest is written again as the
    // signed text. The list of keys also filters: a nested key that isn't named in it, as `desk`
    // and `phone` are, would be missing from the text and the check would fail.
    const { signature, ...signed } = (await ask(manifestPath)).data;
    // A list of keys puts them in its order, at every depth.
    const text = JSON.stringify(signed, [...Object.keys(signed), 'desk', 'phone'].sort());
    expect(signature).toMatchObject({ alg: 'Ed25519', key_id: server.identity.manifestKey.id });
    return verifyAsync(
      bytes(signature.value),
      Buffer.from(text),
      bytes(server.identity.manifestKey.publicKey),
    );
  }

  it('is signed in its canonical form, with whatever a test puts into it', async () => {
    expect(await isGenuine()).toBe(true);

    // The keys of `contact` stand out of order and its text has a letter beyond ASCII, so the
    // signature holds only if the server sorts nested keys and signs UTF-8 bytes. A value of
    // undefined removes its key.
    Object.assign(server.manifest, {
      revoked: true,
      contact: { phone: '112', desk: 'Nächte' },
      server_id: undefined,
    });
    expect(await isGenuine()).toBe(true);
    expect((await ask(manifestPath)).data).toMatchObject({
      revoked: true,
      customer_domain: 'corvane.localhost',
    });
    expect((await ask(manifestPath)).data).not.toHaveProperty('server_id');
  });

  it('can be given a wrong signature', async () => {
    // An Ed25519 signature is 64 bytes long, so this one has the right form and the wrong content.
    // It replaces the value alone: `isGenuine` still expects the algorithm and the key's id beside
    // it.
    server.manifest.signature = { value: Buffer.alloc(64, 1).toString('base64url') };
    expect(await isGenuine()).toBe(false);
  });
});

it('answers as the customer API, the maker and the older service', async () => {
  // Both changes are made while the server runs and show in the answers below. The maintenance
  // switch appears twice, as an object for the app's update and as a plain `true` for the older
  // service.
  server.maker.panelCodes.SALTMERE = 'harbour.corvane.localhost';
  server.maker.maintenance.on = true;
  const older = (project: string, path: string) =>
    ask(`/api/customer/project/${project}/android/${path}`, { method: 'POST' });
  const project = '7e3b0c91-2f4d-4e8a-b6c5-0a1d9f7e2c43';

  expect((await ask(`${api}/config`)).data.data).toMatchObject({ rtc_signaling_url: 'panel' });
  expect((await ask(`${api}/branch`)).data).toEqual({ ok: true, data: { panel_code: 'TARNFELL' } });
  expect((await ask(`${api}/branch-facts?branch=lakeside`)).data.data).toEqual({
    activation_codes: false,
    passwords_from_workplace: false,
  });
  expect((await ask(`${api}/branch-facts?branch=NOWHERE`)).data.error.code).toBe('branch_not_found');
  // The host includes the port, unlike the bare name that was entered for SALTMERE.
  expect((await ask('/api/v1/resolve/LAKESIDE')).data.data.customer_domain).toBe(new URL(server.origin).host);
  expect((await ask('/api/v1/resolve/SALTMERE')).data.data.customer_domain).toBe('harbour.corvane.localhost');
  expect((await ask('/api/v1/resolve/NOWHERE')).status).toBe(404);
  expect((await ask('/api/v1/app/update')).data.data).toMatchObject({
    maintenance: { on: true },
    update: { needed: false },
  });
  expect((await older(project, 'check_maintenance')).data.body).toEqual({
    platform: 'android',
    maintenance: true,
  });
  expect((await older('TARNFELL', 'get_notices')).data).toMatchObject({ success: true, body: [] });
  expect((await older('somebody-elses', 'check_version')).status).toBe(404);
});

describe('a disturbed path', () => {
  it('is refused once, readable for a page from elsewhere, and then answers again', async () => {
    // The status isn't given here: 429 belongs to the code. The origin is sent along because a
    // page from elsewhere can read a refusal, and its `retry-after`, only with the headers checked
    // below.
    server.disturb('/config', { code: 'rate_limited', message: 'Wait.', headers: { 'retry-after': '3' } });
    const refused = await ask(`${api}/config`, { headers: { origin: 'https://elsewhere.example' } });

    expect(refused.status).toBe(429);
    expect(refused.data).toEqual({
      ok: false,
      error: { code: 'rate_limited', message: 'Wait.', details: {} },
    });
    expect(refused.headers).toMatchObject({
      'retry-after': '3',
      'access-control-allow-origin': 'https://elsewhere.example',
      'access-control-expose-headers': 'retry-after, date',
    });
    expect((await ask(`${api}/config`)).status).toBe(200);
  });

  it('breaks off, or sends what no server should, in the order asked for', async () => {
    // Named as the route is written, so that A, B, C and D draw on one queue: A is dropped, B gets
    // the page, C and D use up the two 502s, and the fifth request finds nothing left.
    server.disturb('/api/v1/resolve/:code', { drop: true });
    server.disturb('/api/v1/resolve/:code', { body: '<h1>Welcome to the hotel</h1>' });
    server.disturb('/api/v1/resolve/:code', { status: 502, times: 2 });

    await expect(ask('/api/v1/resolve/A')).rejects.toThrow();
    expect((await ask('/api/v1/resolve/B')).data).toBe('<h1>Welcome to the hotel</h1>');
    expect((await ask('/api/v1/resolve/C')).status).toBe(502);
    expect((await ask('/api/v1/resolve/D')).status).toBe(502);
    expect((await ask('/api/v1/resolve/TARNFELL')).status).toBe(200);
  });

  it('has a page before it, as has every other below the API while a front answers', async () => {
    const isPage = async (path: string) => String((await ask(`${api}${path}`)).data).startsWith('<!doctype');
    // `/config` stands behind both fronts, `/branch` behind the second alone. With the second
    // gone, `/config` still gets a page; the first has to go as well before it answers for itself.
    const takeAway = [server.putAFront(403, '/config'), server.putAFront(200)];
    expect(await Promise.all(['/config', '/branch'].map(isPage))).toEqual([true, true]);
    takeAway[1]?.();
    expect(await Promise.all(['/config', '/branch'].map(isPage))).toEqual([true, false]);
    takeAway[0]?.();
    expect(await isPage('/config')).toBe(false);
  });

  it('answers as usual once it is let go, and forgets what is taken back', async () => {
    let letGo = () => {};
    // With `after` alone the usual answer is merely late. The promise's function runs at once, so
    // `letGo` is the real one before any request is sent.
    server.disturb('/branch', {
      after: new Promise<void>((resolve) => {
        letGo = resolve;
      }),
    });
    // Queued behind the delay, so the first request doesn't touch it. If it weren't taken back,
    // the second request would get the 500.
    const takeBack = server.disturb('/branch', { status: 500 });
    const answer = ask(`${api}/branch`, { headers: { 'X-Corvane-Panel-Code': 'LAKESIDE' } });

    // A request is noted before it is held back. Seeing it here proves that it arrived while the
    // promise was still open.
    await vi.waitFor(() => expect(server.requestsTo('/branch')).toHaveLength(1));
    expect(server.requestsTo('/branch')[0]?.headers).toMatchObject({ 'x-corvane-panel-code': 'LAKESIDE' });
    letGo();
    expect((await answer).status).toBe(200);

    takeBack();
    expect((await ask(`${api}/branch`)).status).toBe(200);
  });
});

it('lets other origins send the headers of the app', async () => {
  const headers = {
    origin: 'https://elsewhere.example',
    'access-control-request-method': 'POST',
    'access-control-request-headers': 'authorization,content-type,x-corvane-panel-code',
  };
  const { status, headers: allowed } = await ask(`${api}/auth/login`, { method: 'OPTIONS', headers });

  expect(status).toBe(204);
  // The request names the headers in lower case, while the answer has the server's own spelling
  // and order, and the pattern depends on both.
  expect(allowed['access-control-allow-headers']).toMatch(
    /Authorization.*X-Corvane-Panel-Code.*Content-Type/,
  );
});

it('stops with connections open, and starts again on the same port', async () => {
  // Read before the restart, which puts another server with another agent into `server`.
  const { origin, agent } = server;
  const url = new URL(origin);
  server.disturb('/config', { after: 60_000 });
  // The error is caught right here, since the connection breaks during the restart, before
  // anything awaits this promise.
  const hanging = ask(`${api}/config`).catch((error) => error.code);
  const socket = io(origin, { path: '/rtc/signaling', transports: ['websocket'], agent: agent as never });
  // Without this wait the server might stop before the request had reached it, and nothing would
  // be hanging.
  await vi.waitFor(() => expect(server.requestsTo('/config')).toHaveLength(1));

  await restart({ port: Number(url.port) });
  socket.close();

  expect(await hanging).toBe('ECONNRESET');
  expect(server.origin).toBe(origin);
  expect((await ask(`${api}/branch`)).status).toBe(200);
});

// The last row has no token either, yet gets a different code from the first: being out of service
// counts before a missing admission.
it.each([
  [true, {}, 'missing_rtc_admission'],
  [true, { rtc_admission_token: 'made up' }, 'invalid_rtc_admission'],
  [false, {}, 'service_unavailable'],
])('admits nobody to the voice service (in service: %s, with %j)', async (voice, auth, code) => {
  await restart({ voice });
  const socket = io(server.origin, {
    path: '/rtc/signaling',
    transports: ['websocket'],
    agent: server.agent as never,
    auth,
  });
  const error = await new Promise((resolve) => socket.once('connect_error', resolve));
  socket.close();

  // The code arrives twice, as the error's message and in its data.
  expect(error).toMatchObject({ message: code, data: { code } });
});

describe('the built app', () => {
  let folder: string;

  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'corvane-app-'));
    await mkdir(join(folder, 'assets'));
    await writeFile(join(folder, 'assets/index-1.js'), 'export {}');
    await writeFile(
      join(folder, 'index.html'),
      '<title>App</title><script type="application/json" id="build-settings">\n {}\n</script><div id="root"></div>',
    );
    // The folder is an option of the start, so the server that the outer hook has just started is
    // replaced by one that knows it.
    await restart({ appFolder: folder });
  });
  afterEach(() => rm(folder, { recursive: true }));

  it('opens at each of its own routes and knows this server', async () => {
    const { data, headers } = await ask('/server_setup?import=a.b');
    // Where the pattern doesn't match, the empty text makes `JSON.parse` throw, so a page without
    // settings can't pass.
    const settings = /id="build-settings">([^<]*)<\/script><div/.exec(data)?.[1] ?? '';

    expect(headers).toMatchObject({
      'cache-control': 'no-store',
      'content-type': expect.stringContaining('html'),
    });
    expect(JSON.parse(settings)).toMatchObject({
      panelHost: new URL(server.origin).host,
      adminRootKeys: `practice-key:${server.identity.manifestKey.publicKey}`,
    });
    expect((await ask('/assets/index-1.js')).headers['cache-control']).toContain('immutable');
  });

  it('goes out compressed, as long answers do, to whoever can read that', async () => {
    const words = 'The path above the second hut is closed. '.repeat(50);
    // The text is 41 characters repeated 50 times, 2050 in all. Two requests to `/branch` follow,
    // one for the header and one for the content, hence two times.
    server.disturb('/branch', { body: { words }, times: 2 });
    const encodingOf = async (path: string, accepted: string) => {
      // When axios unpacks an answer it removes `content-encoding`, so it has to leave this one
      // packed.
      const { headers } = await ask(path, { headers: { 'accept-encoding': accepted }, decompress: false });
      return headers['content-encoding'];
    };

    expect(await encodingOf('/assets/index-1.js', 'gzip, br')).toBe('gzip');
    expect(await encodingOf('/assets/index-1.js', 'identity')).toBeUndefined();
    expect(await encodingOf(`${api}/branch`, 'gzip, br')).toBe('gzip');
    expect((await ask(`${api}/branch`)).data).toEqual({ words });
  });

  // A missing script or endpoint has to fail as JSON with a 404. If the app's page came instead,
  // the caller would take HTML for what it asked for.
  it.each(['/api/customer/v1/nothing', '/api/nothing', '/assets/index-0.js', '/.well-known/nothing'])(
    'does not stand in for %s',
    async (path) => {
      const { status, data } = await ask(path);
      expect([status, data.error.code]).toEqual([404, 'not_found']);
    },
  );
});
