import type { AxiosInstance } from 'axios';
import axios, { AxiosError } from 'axios';
import { readObject } from '../../host/readers.ts';
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { type ServerAnswer, whatCameBack } from '../../network/ServerAnswer.ts';
import { CustomerBootstrapTrustException } from '../trust/CustomerBootstrapTrustException.ts';
import type { CustomerBootstrapTrustVerifier } from '../trust/CustomerBootstrapTrustVerifier.ts';

/** What a server's verified manifest says. */
export interface ServerBootstrapEntity {
  readonly customerDisplayName: string;
  readonly customerApiBaseUrl: string;
  readonly rtcSignalingUrl: string;
  readonly expiresAt: Date;
}

/**
 * Anybody's server may answer here, so it learns nothing and decides little: no cookies, no redirect to another
 * place, no endless answer.
 */
const strangersClient = (fetch: typeof globalThis.fetch) =>
  axios.create({
    env: { fetch },
    adapter: 'fetch',
    withCredentials: false,
    maxRedirects: 0,
    maxContentLength: 256 * 1024,
    timeout: 20_000,
  });

type Verifier = Pick<
  typeof CustomerBootstrapTrustVerifier,
  'verify' | 'parsePinnedRootKeys' | 'newestRootKeys'
>;

const fetchTheVerifier = async (): Promise<Verifier> =>
  (await import('../trust/CustomerBootstrapTrustVerifier.ts')).CustomerBootstrapTrustVerifier;

/** Asks the server at an address for its signed manifest and has it checked. */
export class EndpointProfileBootstrapDataSource {
  private readonly fetchVerifier: () => Promise<Verifier>;
  private readonly http: AxiosInstance;

  /** The check comes with the first manifest: most starts of the app need none. */
  constructor(fetchVerifier = fetchTheVerifier, fetch = globalThis.fetch) {
    this.fetchVerifier = fetchVerifier;
    this.http = strangersClient(fetch);
  }

  async validateServer(address: string): Promise<ServerBootstrapEntity> {
    if (AppEndpointRegistry.isLocalMockSelector(address)) refuse('local_mock_requires_mock_backend_flag');
    const url = AppEndpointRegistry.publicBootstrapManifestUriFor(address);
    // Without its code nobody knows whether the server can be trusted: that is no answer, and no refusal.
    const verifierIsThere = this.fetchVerifier().catch(() => refuse('bootstrap_manifest_unavailable'));
    const [manifest, verifier] = await Promise.all([this.fetch(url), verifierIsThere]);
    const keys = verifier.parsePinnedRootKeys();
    if (keys.length === 0) refuse('missing_admin_root_key');
    const check = (by: typeof keys) => verifier.verify(manifest, new URL(url).hostname, by);
    return check(keys).catch(async (error: CustomerBootstrapTrustException) => {
      if (error.code !== 'unknown_admin_root_key') throw error;
      return check(await verifier.newestRootKeys());
    });
  }

  private async fetch(url: string): Promise<JsonObject> {
    try {
      const response = await this.http.get<unknown>(url, { headers: { Accept: 'application/json' } });
      return (
        readObject(response.data) ?? refuse('bootstrap_not_a_corvane_server', whatCameBack({ response }))
      );
    } catch (error) {
      throw error instanceof AxiosError ? noManifest(error) : error;
    }
  }
}

/** A page can't tell a refused certificate from an unknown host or a missing network. */
function noManifest(error: AxiosError): CustomerBootstrapTrustException {
  const answer = whatCameBack(error);
  const isSomebodyElse = error.response !== undefined || error.code === AxiosError.ERR_BAD_RESPONSE;
  if (answer.kind === 'offline' && answer.why === 'timeout') {
    return new CustomerBootstrapTrustException('bootstrap_manifest_timeout', answer);
  }
  return answer.kind !== 'busy' && isSomebodyElse
    ? new CustomerBootstrapTrustException('bootstrap_not_a_corvane_server', answer)
    : new CustomerBootstrapTrustException('bootstrap_manifest_unavailable', answer);
}

function refuse(code: string, answer?: ServerAnswer): never {
  throw new CustomerBootstrapTrustException(code, answer);
}
