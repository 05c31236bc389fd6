// @vitest-environment jsdom
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { CustomerBootstrapTrustException } from '../trust/CustomerBootstrapTrustException.ts';
import { CustomerBootstrapTrustVerifier } from '../trust/CustomerBootstrapTrustVerifier.ts';
import { EndpointProfileBootstrapDataSource } from './EndpointProfileBootstrapDataSource.ts';

/**
 * The tests compare with this very object, so they also show that the verifier's result is handed
 * on as it is.
 */
const verified = {
  manifestId: 'm-1',
  manifestRevision: 1,
  customerId: 'harbour',
  serverId: 's-1',
  customerDisplayName: 'Harbour',
  customerDomain: 'harbour.example',
  customerApiBaseUrl: 'https://harbour.example/api/customer/v1',
  rtcSignalingUrl: 'wss://harbour.example/rtc/signaling',
  expiresAt: new Date('2030-01-01T00:00:00Z'),
};
/**
 * Replaces the real check, so no signed manifest is needed. It is shared by all tests and not
 * reset between them: a test that changes what it does has to put that back.
 */
const verify = vi.fn<typeof CustomerBootstrapTrustVerifier.verify>(async () => verified);
const key = { keyId: 'root', publicKey: new Uint8Array(32) };

/**
 * Builds a data source whose verifier knows the given keys and whose requests are answered by the
 * test. The rest of the verifier stays real.
 */
function source(answer: (request: Request) => Response | Promise<Response>, keys = [key]) {
  const verifier = { ...CustomerBootstrapTrustVerifier, verify, parsePinnedRootKeys: () => keys };
  return new EndpointProfileBootstrapDataSource(
    async () => verifier,
    async (input) => {
      // The tests look at the address, the credentials, the redirect mode and the signal, which
      // only a whole Request brings along.
      if (!(input instanceof Request)) throw new Error('No request');
      return answer(input);
    },
  );
}

describe('EndpointProfileBootstrapDataSource', () => {
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  it('asks the address for its manifest, bringing nothing along and following nobody', async () => {
    const requests: Request[] = [];
    const asked = source((request) => {
      requests.push(request);
      return Response.json({ manifest_id: 'm-1' });
    });
    // Spaces and capitals are gone both from the address that is asked and from the host that the
    // manifest is checked against.
    expect(await asked.validateServer(' Harbour.example ')).toBe(verified);
    expect(requests[0]).toMatchObject({
      url: 'https://harbour.example/.well-known/corvane/customer-bootstrap.json',
      credentials: 'omit',
      redirect: 'manual',
    });
    expect(verify).toHaveBeenCalledWith({ manifest_id: 'm-1' }, 'harbour.example', [key]);
  });

  // Trouble and a failed connection may pass, so they get another code than an answer that no
  // Corvane server would give. The list and the oversized object are valid JSON and the mocked
  // check would accept them, so they have to be refused before it.
  it.each([
    ['an error', () => Response.json({}, { status: 404 }), 'bootstrap_not_a_corvane_server'],
    ['trouble', () => Response.json({}, { status: 503 }), 'bootstrap_manifest_unavailable'],
    ['a page', () => new Response('<html>'), 'bootstrap_not_a_corvane_server'],
    ['a list', () => Response.json([]), 'bootstrap_not_a_corvane_server'],
    ['too much', () => Response.json({ a: 'a'.repeat(300_000) }), 'bootstrap_not_a_corvane_server'],
    ['nothing', () => Promise.reject(new TypeError('Failed to fetch')), 'bootstrap_manifest_unavailable'],
  ])('says what it means when the server answers with %s', async (_, answer, code) => {
    await expect(source(answer).validateServer('harbour.example')).rejects.toMatchObject({ code });
  });

  it('does not wait for ever', async () => {
    vi.useFakeTimers();
    // Settles only when the request is aborted, so without a time limit that reaches the signal
    // the test would hang.
    const silent = source(
      ({ signal }) =>
        new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
    );
    // The expectation is attached before the clock moves. Otherwise the promise would be rejected
    // while nobody handles it, which fails the run.
    const refused = expect(silent.validateServer('harbour.example')).rejects.toMatchObject({
      code: 'bootstrap_manifest_timeout',
    });
    // The async form lets waiting promises go on between the timers, so that the steps before and
    // after the time limit get their turn.
    await vi.advanceTimersByTimeAsync(20_000);
    await refused;
  });

  // New keys help only where the key was unknown. In the last case the page does name a newer key
  // that the mock would accept, and the wrong signature is refused all the same.
  it.each([
    ['a key that the page names by now', 'unknown_admin_root_key', `newer:${'A'.repeat(43)}`, true],
    ['a key that the page names no more than before', 'unknown_admin_root_key', '', false],
    ['the wrong key under a known name', 'wrong_signature', `newer:${'A'.repeat(43)}`, false],
  ])('in a window that was opened long ago judges %s', async (_what, code, adminRootKeys, isTrusted) => {
    const page = `<script type="application/json" id="build-settings">${JSON.stringify({ adminRootKeys })}</script>`;
    // Only the start page carries the settings; every other path answers with an empty text.
    vi.stubGlobal('fetch', async (path: string) => new Response(path === '/' ? page : ''));
    // Refuses as long as the newer key is not among those handed in, so the first case passes only
    // if the check is made again with the keys of the page.
    verify.mockImplementation(async (_manifest, _host, keys) => {
      if (keys.some(({ keyId }) => keyId === 'newer')) return verified;
      throw new CustomerBootstrapTrustException(code);
    });
    // Runs after a failure too, so the later tests get the accepting check back.
    onTestFinished(() => void verify.mockImplementation(async () => verified));
    const judged = source(() => Response.json({})).validateServer('harbour.example');
    if (isTrusted) expect(await judged).toBe(verified);
    else await expect(judged).rejects.toMatchObject({ code });
  });

  // The answer is a good one in both cases, so the refusals come from the missing key and from the
  // address alone.
  it('trusts nobody without a key, and no server on this machine', async () => {
    const good = () => Response.json({});
    await expect(source(good, []).validateServer('harbour.example')).rejects.toMatchObject({
      code: 'missing_admin_root_key',
    });
    await expect(source(good).validateServer('localhost')).rejects.toMatchObject({
      code: 'local_mock_requires_mock_backend_flag',
    });
  });
});
