import type { FastifyInstance } from 'fastify';
import type { PracticeServer } from '../PracticeServer.ts';

export const manifestPath = '/.well-known/corvane/customer-bootstrap.json';

/** The staging panel is the same server under a second name. */
export const stagingName = 'staging.corvane.localhost';

/** What stands in the manifest in place of its usual values; undefined leaves a field out. */
export interface ManifestChanges {
  [field: string]: unknown;
  /** The other fields are changed before the manifest is signed, this one after: so it can be made wrong. */
  signature?: { alg?: string; key_id?: string; value?: string };
}

export const signalingUrl = ({ origin }: PracticeServer): string =>
  `${origin.replace('https', 'wss')}/rtc/signaling`;

const day = 86_400_000;

/** The signed document by which the app knows a server and the addresses that belong to it. */
export function manifestRoutes(app: FastifyInstance, server: PracticeServer): void {
  app.get(manifestPath, () => {
    const { signature, ...changes } = server.manifest;
    const manifest = { ...usualManifest(server), ...changes };
    const { id, sign } = server.identity.manifestKey;
    return {
      ...manifest,
      signature: { alg: 'Ed25519', key_id: id, value: sign(canonicalJson(manifest)), ...signature },
    };
  });
}

function usualManifest(server: PracticeServer) {
  const { origin, name, organisation } = server;
  return {
    manifest_id: `manifest-${organisation.serverId}`,
    manifest_revision: 1,
    customer_id: organisation.customerId,
    server_id: organisation.serverId,
    customer_display_name: organisation.name,
    customer_domain: name,
    allowed_domains: [name, stagingName],
    not_before: new Date(Date.now() - day).toISOString(),
    expires_at: new Date(Date.now() + 30 * day).toISOString(),
    api_base_url: `${origin}/api/customer/v1`,
    rtc_signaling_url: signalingUrl(server),
  };
}

/**
 * The text that is signed: keys sorted, no white space. Written apart from the app's own, so that a mistake on
 * either side shows as a wrong signature.
 */
function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join()}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`);
  return `{${members.join()}}`;
}
