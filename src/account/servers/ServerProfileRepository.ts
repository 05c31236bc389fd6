import { timeUntil } from '../../host/timeUntil.ts';
import { AppEndpointRegistry, EndpointArgumentError } from '../../network/AppEndpointRegistry.ts';
import { StateError } from '../failure.ts';
import type {
  EndpointProfileBootstrapDataSource,
  ServerBootstrapEntity,
} from './EndpointProfileBootstrapDataSource.ts';
import type { ServerProfileEntity } from './ServerProfileEntity.ts';
import type { ServerProfileLocalDataSource } from './ServerProfileLocalDataSource.ts';

/** A server comes onto this device only by proving itself: first it is validated, then saved as it was validated. */
export class ServerProfileRepository {
  private readonly local: ServerProfileLocalDataSource;
  private readonly remote: Pick<EndpointProfileBootstrapDataSource, 'validateServer'>;
  private validated: ServerBootstrapEntity | null = null;

  constructor(
    local: ServerProfileLocalDataSource,
    remote: Pick<EndpointProfileBootstrapDataSource, 'validateServer'>,
  ) {
    this.local = local;
    this.remote = remote;
  }

  async validateServer(address: string): Promise<ServerBootstrapEntity> {
    const bootstrap = await this.remote.validateServer(address);
    this.validated = bootstrap;
    return bootstrap;
  }

  /** A server that is known already keeps its id, and with it its accounts. */
  async saveServer(name: string, baseUrl: string, socketUrl: string): Promise<ServerProfileEntity> {
    const trustExpiresAt = trustIn(this.validated, baseUrl, socketUrl);
    const known = this.local.getAllServers().find((server) => server.baseUrl === baseUrl);
    const now = new Date();
    const server: ServerProfileEntity = {
      id: known?.id ?? crypto.randomUUID(),
      name,
      baseUrl,
      socketUrl,
      createdAt: known?.createdAt ?? now,
      trustedBootstrap: true,
      trustExpiresAt,
      lastUsedAt: now,
    };
    await this.local.saveServer(server);
    await this.local.setActiveServer(server);
    return server;
  }

  /**
   * A known server proves itself again at this address, with nobody waiting for it. It must pass all that a new one
   * must, and under the addresses that it has; then it is trusted for longer, and nothing else changes. Says whether
   * it is.
   */
  async renewTrust({ id }: ServerProfileEntity, address: string): Promise<boolean> {
    const proof = await this.remote.validateServer(address);
    const server = this.local.getAllServers().find((one) => one.id === id);
    if (!server) return false;
    return this.local.trustLonger(server, trustIn(proof, server.baseUrl, server.socketUrl));
  }

  async switchServer(id: string): Promise<void> {
    const server = this.local.getServers().find((one) => one.id === id);
    if (!server) throw new Error('Server profile not found.');
    await this.local.setActiveServer(server);
  }
}

/** Until when a proof lets these addresses be trusted. Throws unless it is about exactly these. */
function trustIn(proof: ServerBootstrapEntity | null, baseUrl: string, socketUrl: string): Date {
  const isThatOne = proof?.customerApiBaseUrl === baseUrl && proof.rtcSignalingUrl === socketUrl;
  if (!isThatOne || timeUntil(proof.expiresAt) <= 0) {
    throw new StateError('Verified customer bootstrap is required.');
  }
  if (!AppEndpointRegistry.isStructurallyAllowedCustomerApiBaseUrl(baseUrl)) {
    throw new EndpointArgumentError(baseUrl, 'Untrusted Customer API URL.');
  }
  if (!AppEndpointRegistry.isStructurallyAllowedRtcSignalingUrl(socketUrl)) {
    throw new EndpointArgumentError(socketUrl, 'Untrusted RTC signaling URL.');
  }
  return proof.expiresAt;
}
