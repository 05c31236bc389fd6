/*
 * Runs the verifier on one good manifest and on altered copies of it, with a key pair made for the
 * run. A change made before signing leaves the signature right and reaches the field checks; one
 * made afterwards has to fail at the signature. The expected codes also pin the order of the
 * checks, since the first failure names the reason. The last two groups call the canonical text
 * and the key parser directly.
 */
import { keygenAsync, signAsync } from '@noble/ed25519';
import { describe, expect, it } from 'vitest';
import { buildSettings } from '../../network/buildSettings.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { CustomerBootstrapTrustVerifier } from './CustomerBootstrapTrustVerifier.ts';

const { secretKey, publicKey } = await keygenAsync();
const keys = [
  { keyId: 'older', publicKey: new Uint8Array(32) },
  { keyId: 'root-1', publicKey },
];
const now = new Date('2026-05-01T12:00:00Z');

/**
 * Several values are written awkwardly so that their reading shows: the revision is text, a domain
 * has a capital, one allowed domain is blank and one is a whole address, and midnight at +02:00 is
 * 22:00 UTC of the day before.
 */
const manifest = {
  manifest_id: 'm-1',
  manifest_revision: '7',
  customer_id: 'harbour',
  server_id: 's-1',
  customer_display_name: 'Häfen Süd',
  customer_domain: 'Harbour.example',
  allowed_domains: ['radio.harbour.example', ' ', 'https://radio.harbour.example/x', 'api.harbour.example'],
  not_before: '2026-05-01T12:00:00Z',
  expires_at: '2026-06-01T00:00:00+02:00',
  api_base_url: 'https://api.harbour.example/api/customer/v1/',
  rtc_signaling_url: 'wss://radio.harbour.example:8443/rtc/signaling',
  notes: { a: [true, null], b: 1 },
};

/** Signed as the maker does it: the signed text is put in order here, not by the code under test. */
async function signedWith(change: JsonObject): Promise<JsonObject> {
  // Only the top level is sorted, so nested objects in `manifest` have to be written in order
  // already, as `a` before `b` in `notes`.
  const entries = Object.entries({ ...manifest, ...change }).sort(([a], [b]) => (a < b ? -1 : 1));
  const text = JSON.stringify(Object.fromEntries(entries));
  const signature = await signAsync(new TextEncoder().encode(text), secretKey);
  const value = Buffer.from(signature).toString('base64url');
  return { ...JSON.parse(text), signature: { alg: 'Ed25519', key_id: 'root-1', value } };
}

const verify = (json: JsonObject, host = 'radio.harbour.example') =>
  CustomerBootstrapTrustVerifier.verify(json, host, keys, now);

describe('CustomerBootstrapTrustVerifier', () => {
  it('trusts a signed manifest, whatever the order of its keys', async () => {
    const { signature, ...rest } = await signedWith({});
    const turned = Object.fromEntries([['signature', signature], ...Object.entries(rest).reverse()]);
    // The nested keys are turned as well, so sorting the top level alone would not give the signed
    // text.
    expect(await verify({ ...turned, notes: { b: 1, a: [true, null] } })).toEqual({
      manifestId: 'm-1',
      manifestRevision: 7,
      customerId: 'harbour',
      serverId: 's-1',
      customerDisplayName: 'Häfen Süd',
      customerDomain: 'harbour.example',
      customerApiBaseUrl: 'https://api.harbour.example/api/customer/v1',
      rtcSignalingUrl: 'wss://radio.harbour.example:8443/rtc/signaling',
      expiresAt: new Date('2026-05-31T22:00:00Z'),
    });
  });

  it('sees a change anywhere in what was signed', async () => {
    const good = await signedWith({});
    const smuggled = { ...good };
    // In a literal or a plain assignment, `__proto__` would set the prototype and add no key.
    // Defined like this it is an own, enumerable key, which counts as part of what was signed.
    Object.defineProperty(smuggled, '__proto__', { value: {}, enumerable: true });
    for (const changed of [
      { ...good, customer_id: 'harbor' },
      { ...good, notes: { a: [true, false], b: 1 } },
      { ...good, notes: { a: [true, null], b: 1, signature: 1 } },
      { ...good, extra: null },
      smuggled,
    ]) {
      await expect(verify(changed)).rejects.toMatchObject({ code: 'wrong_signature' });
    }
  });

  // `+` is no base64url, yet the unknown key is named first, because the key is looked up before
  // the value is decoded. `AAAA` gives 3 bytes and fails on length; 86 digits give the full 64 and
  // go on to the check itself.
  it.each([
    ['missing_signature', { signature: 'abc' }],
    ['missing_alg', { signature: {} }],
    ['unsupported_signature_alg', { signature: { alg: 'ed25519' } }],
    ['missing_key_id', { signature: { alg: 'Ed25519', value: 'AA' } }],
    ['missing_value', { signature: { alg: 'Ed25519', key_id: 'root-1' } }],
    ['unknown_admin_root_key', { signature: { alg: 'Ed25519', key_id: 'root-2', value: '+' } }],
    ['malformed_signature', { signature: { alg: 'Ed25519', key_id: 'root-1', value: 'a+b/' } }],
    ['wrong_signature', { signature: { alg: 'Ed25519', key_id: 'root-1', value: 'AAAA' } }],
    ['wrong_signature', { signature: { alg: 'Ed25519', key_id: 'older', value: 'A'.repeat(86) } }],
  ])('refuses with %s before it reads the rest', async (code, change) => {
    await expect(verify({ ...manifest, server_status: 'revoked', ...change })).rejects.toMatchObject({
      code,
    });
  });

  // Each case breaks what the checks after its own look at too, so that the order shows.
  it.each([
    ['missing_manifest_id', { manifest_id: ' ', manifest_revision: 0 }],
    ['missing_manifest_revision', { manifest_revision: 0, customer_id: null }],
    ['missing_manifest_revision', { manifest_revision: 7.5 }],
    ['missing_customer_id', { customer_id: null, allowed_domains: [] }],
    ['malformed_customer_domain', { customer_domain: 'https://', allowed_domains: [] }],
    ['missing_allowed_domains', { allowed_domains: [' '], revoked: true }],
    [
      'legacy_customer_domain',
      { allowed_domains: [`a.${buildSettings.legacyCustomerDomain}`], revoked: true },
    ],
    ['revoked_manifest', { server_status: ' Disabled', allowed_domains: ['api.harbour.example'] }],
    ['revoked_manifest', { revoked: true }],
    ['wrong_domain', { allowed_domains: ['api.harbour.example'], not_before: null }],
    ['missing_not_before', { not_before: '1 May', expires_at: '2026-04-01T00:00:00Z' }],
    ['manifest_not_yet_valid', { not_before: '2026-05-01T12:00:00.001Z', api_base_url: null }],
    ['expired_manifest', { expires_at: '2026-05-01T12:00:00Z', api_base_url: null }],
    ['untrusted_api_endpoint', { api_base_url: 'http://api.harbour.example', rtc_signaling_url: 'ws://x' }],
    ['untrusted_api_endpoint', { api_base_url: 'https://harbour.example/api/customer/v1' }],
    ['untrusted_api_endpoint', { api_base_url: 'https://api.harbour.example@elsewhere.example/' }],
    ['untrusted_rtc_endpoint', { rtc_signaling_url: 'ws://radio.harbour.example/rtc/signaling' }],
  ])('refuses a signed manifest with %s', async (code, change) => {
    // Signed after the change, so the signature holds and a field check has to refuse. The period
    // includes its start but not its end: `now` equals the usual `not_before` and passes, while an
    // equal `expires_at` is too late. `harbour.example` fails as an endpoint, since endpoints are
    // held against the allowed domains alone.
    await expect(verify(await signedWith(change))).rejects.toMatchObject({ code });
  });

  it('looks first at where the manifest came from', async () => {
    const good = await signedWith({});
    // The customer's own domain needs no place in the allowed list, and a whole address is cut
    // down to its host.
    expect(await verify(good, 'https://HARBOUR.example/start')).toHaveProperty('serverId', 's-1');
    // An empty manifest has no signature, so these codes show that the host is judged before it.
    await expect(verify({}, 'a b')).rejects.toMatchObject({ code: 'malformed_customer_domain' });
    await expect(verify({}, buildSettings.legacyCustomerDomain)).rejects.toMatchObject({
      code: 'legacy_customer_domain',
    });
    await expect(verify(good, 'elsewhere.example')).rejects.toMatchObject({ code: 'wrong_domain' });
  });
});

it('writes the canonical text', () => {
  const json = JSON.parse(
    '{"b":[1,{"z":null,"a":"é\\u2028/\\u001f\\n\\"\\\\"}],"__proto__":{"x":true},"ﬀ":1,"😀":2,"B":[]}',
  );
  // By UTF-16 units 😀 starts with D83D and comes before ﬀ, FB00; by code points it would come
  // after.
  expect(CustomerBootstrapTrustVerifier.canonicalJson(json)).toBe(
    '{"B":[],"__proto__":{"x":true},"b":[1,{"a":"é\u2028/\\u001f\\n\\"\\\\","z":null}],"😀":2,"ﬀ":1}',
  );
});

it('reads the keys of the build', () => {
  const { parsePinnedRootKeys } = CustomerBootstrapTrustVerifier;
  expect(parsePinnedRootKeys(' ')).toEqual([]);
  // Blank entries are skipped and padding is dropped. In `-w`, `-` is 62 and `w` is 48, which
  // gives the byte 62 × 4 + 3 = 251.
  expect(parsePinnedRootKeys('root-1:AQID_w==, ,root-2:-w,')).toEqual([
    { keyId: 'root-1', publicKey: Uint8Array.of(1, 2, 3, 255) },
    { keyId: 'root-2', publicKey: Uint8Array.of(251) },
  ]);
  for (const text of [':AQID', 'root-1:', 'AQID']) {
    expect(() => parsePinnedRootKeys(text)).toThrow(
      expect.objectContaining({ code: 'malformed_admin_root_key' }),
    );
  }
  // One base64 digit holds 6 bits, too few for a byte. Keys and signatures share the decoder,
  // hence this code.
  expect(() => parsePinnedRootKeys('root-1:A')).toThrow(
    expect.objectContaining({ code: 'malformed_signature' }),
  );
});
