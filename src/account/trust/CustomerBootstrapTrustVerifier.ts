import { verifyAsync } from '@noble/ed25519';
import { readList, readObject, readUrl } from '../../host/readers.ts';
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import { buildSettings, readBuildSettings } from '../../network/buildSettings.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import {
  enumToken,
  optionalDateTime,
  optionalString,
  parseInteger,
  textForm,
} from '../../network/contractReaders.ts';
import { withScheme } from '../../network/withScheme.ts';
import { CustomerBootstrapTrustException } from './CustomerBootstrapTrustException.ts';

type Bytes = Uint8Array<ArrayBuffer>;

/** A key that may vouch for servers. */
export interface AdminRootKey {
  readonly keyId: string;
  readonly publicKey: Bytes;
}

/** A server whose signed details passed every check. */
export interface CustomerBootstrapTrustResult {
  readonly manifestId: string;
  readonly manifestRevision: number;
  readonly customerId: string;
  readonly serverId: string;
  readonly customerDisplayName: string;
  readonly customerDomain: string;
  readonly customerApiBaseUrl: string;
  readonly rtcSignalingUrl: string;
  readonly expiresAt: Date;
}

/**
 * Before the app talks to an organisation's server, that server shows a manifest signed by the maker. Every
 * check that fails throws a CustomerBootstrapTrustException, and the first one names the reason.
 */
export const CustomerBootstrapTrustVerifier = {
  async verify(
    manifest: JsonObject,
    fetchedFrom: string,
    keys: readonly AdminRootKey[],
    now = new Date(),
  ): Promise<CustomerBootstrapTrustResult> {
    const host = normalizeHost(fetchedFrom);
    refuseLegacyDomains([host]);
    await checkSignature(manifest, keys);

    const manifestId = required(manifest, 'manifest_id');
    const manifestRevision = positiveRevision(manifest);
    const customerId = required(manifest, 'customer_id');
    const serverId = required(manifest, 'server_id');
    const customerDisplayName = required(manifest, 'customer_display_name');
    const customerDomain = normalizeHost(required(manifest, 'customer_domain'));
    const allowedDomains = readAllowedDomains(manifest);
    refuseLegacyDomains([customerDomain, ...allowedDomains]);
    if (isRevoked(manifest)) refuse('revoked_manifest');
    if (host !== customerDomain && !allowedDomains.includes(host)) refuse('wrong_domain');

    const notBefore = requiredDate(manifest, 'not_before');
    const expiresAt = requiredDate(manifest, 'expires_at');
    if (now < notBefore) refuse('manifest_not_yet_valid');
    if (now >= expiresAt) refuse('expired_manifest');

    const apiBaseUrl = required(manifest, 'api_base_url');
    const signalingUrl = required(manifest, 'rtc_signaling_url');
    if (!isAllowedEndpoint(apiBaseUrl, 'https://', allowedDomains)) refuse('untrusted_api_endpoint');
    if (!isAllowedEndpoint(signalingUrl, 'wss://', allowedDomains)) refuse('untrusted_rtc_endpoint');

    return {
      manifestId,
      manifestRevision,
      customerId,
      serverId,
      customerDisplayName,
      customerDomain,
      customerApiBaseUrl: apiBaseUrl.replace(/\/$/, ''),
      rtcSignalingUrl: signalingUrl.replace(/\/$/, ''),
      expiresAt,
    };
  },

  /**
   * The text that is signed: keys in the order of their UTF-16 units, no white space. Half of a surrogate pair
   * stays an escape, since no UTF-8 can carry it.
   */
  canonicalJson(value: unknown): string {
    if (Array.isArray(value)) return `[${value.map(CustomerBootstrapTrustVerifier.canonicalJson).join()}]`;
    const object = readObject(value);
    if (!object) return JSON.stringify(value);
    const entries = Object.keys(object)
      .sort()
      .map((key) => `${JSON.stringify(key)}:${CustomerBootstrapTrustVerifier.canonicalJson(object[key])}`);
    return `{${entries.join()}}`;
  },

  /** The keys that this build was given, written as `key id:base64url key`, separated by commas. */
  parsePinnedRootKeys(text = buildSettings.adminRootKeys): AdminRootKey[] {
    const entries = text.split(',').map((entry) => entry.trim());
    return entries.filter(Boolean).map((entry) => {
      const [, keyId, key] = /^([^:]+):(.+)$/s.exec(entry) ?? refuse('malformed_admin_root_key');
      return { keyId: keyId ?? '', publicKey: decodeBase64Url(key ?? '') };
    });
  },

  /** As the app's page names them now: a window may stay open for months. Empty if that can't be read. */
  async newestRootKeys(): Promise<AdminRootKey[]> {
    try {
      const page = await fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(20_000) });
      const html = await page.text();
      const { adminRootKeys } = readBuildSettings(new DOMParser().parseFromString(html, 'text/html'));
      return CustomerBootstrapTrustVerifier.parsePinnedRootKeys(adminRootKeys);
    } catch {
      return [];
    }
  },
};

function refuse(code: string): never {
  throw new CustomerBootstrapTrustException(code);
}

function required(json: JsonObject, key: string): string {
  return optionalString(json, key) ?? refuse(`missing_${key}`);
}

function requiredDate(json: JsonObject, key: string): Date {
  return optionalDateTime(json, key) ?? refuse(`missing_${key}`);
}

async function checkSignature(manifest: JsonObject, keys: readonly AdminRootKey[]): Promise<void> {
  const { signature, ...signed } = manifest;
  const block = readObject(signature) ?? refuse('missing_signature');
  if (required(block, 'alg') !== 'Ed25519') refuse('unsupported_signature_alg');
  const keyId = required(block, 'key_id');
  const value = required(block, 'value');
  const key = keys.find((one) => one.keyId === keyId) ?? refuse('unknown_admin_root_key');
  const bytes = new TextEncoder().encode(CustomerBootstrapTrustVerifier.canonicalJson(signed));
  if (!(await isSignedBy(key.publicKey, bytes, decodeBase64Url(value)))) refuse('wrong_signature');
}

async function isSignedBy(publicKey: Bytes, message: Bytes, signature: Bytes): Promise<boolean> {
  // The library throws on a key or a signature of another length.
  if (publicKey.length !== 32 || signature.length !== 64) return false;
  const { subtle } = globalThis.crypto;
  const key = await subtle.importKey('raw', publicKey, 'Ed25519', false, ['verify']).catch(() => null);
  // An older web view knows no such keys. The library needs the page's own time for it.
  if (!key) return verifyAsync(signature, message, publicKey, { zip215: false });
  return subtle.verify('Ed25519', key, signature, message);
}

function decodeBase64Url(text: string): Bytes {
  const digits = text.trim().replace(/={1,2}$/, '');
  if (!/^[\w-]*$/.test(digits) || digits.length % 4 === 1) refuse('malformed_signature');
  const binary = atob(digits.replaceAll('-', '+').replaceAll('_', '/'));
  return Uint8Array.from(binary, (byte) => byte.charCodeAt(0));
}

/** The host of a domain or of a whole address. */
function normalizeHost(text: string): string {
  const address = text.trim().toLowerCase();
  return readUrl(withScheme(address))?.hostname || refuse('malformed_customer_domain');
}

function refuseLegacyDomains(hosts: readonly string[]): void {
  if (hosts.some(AppEndpointRegistry.isLegacyCustomerDomain)) refuse('legacy_customer_domain');
}

function positiveRevision(manifest: JsonObject): number {
  const revision = parseInteger(textForm(manifest.manifest_revision)) ?? 0;
  return revision > 0 ? revision : refuse('missing_manifest_revision');
}

function readAllowedDomains(manifest: JsonObject): string[] {
  const domains = readList(manifest.allowed_domains)
    .map(textForm)
    .filter((domain) => domain.trim());
  if (domains.length === 0) refuse('missing_allowed_domains');
  return [...new Set(domains.map(normalizeHost))];
}

function isRevoked(manifest: JsonObject): boolean {
  const { manifest_status, customer_status, server_status, revoked } = manifest;
  const marks = [manifest_status, customer_status, server_status].map(enumToken);
  return revoked === true || marks.includes('revoked') || marks.includes('disabled');
}

function isAllowedEndpoint(address: string, start: string, hosts: readonly string[]): boolean {
  const url = readUrl(address);
  return url !== null && address.toLowerCase().startsWith(start) && hosts.includes(url.hostname);
}
