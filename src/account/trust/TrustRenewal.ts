import { ago } from '../../host/ago.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { InFlight } from '../../network/InFlight.ts';
import { plainClient } from '../../network/plainClient.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { leftASession } from '../saved/leftASession.ts';
import { storedAccounts } from '../saved/storedAccounts.ts';
import { EndpointProfileBootstrapDataSource } from '../servers/EndpointProfileBootstrapDataSource.ts';
import { PanelCodeResolveException, PanelCodeResolver } from '../servers/PanelCodeResolver.ts';
import { ServerProfileEntity } from '../servers/ServerProfileEntity.ts';
import { ServerProfileLocalDataSource } from '../servers/ServerProfileLocalDataSource.ts';
import { ServerProfileRepository } from '../servers/ServerProfileRepository.ts';
import { hostFor, typedAddressOf } from '../servers/typedServer.ts';
import { CustomerBootstrapTrustException } from './CustomerBootstrapTrustException.ts';

const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

interface TrustRenewalServices {
  store: SharedPrefsStorageService;
  profiles: Pick<ServerProfileLocalDataSource, 'getAllServers'>;
  servers: Pick<ServerProfileRepository, 'renewTrust'>;
  panelCodes: Pick<PanelCodeResolver, 'resolve'>;
}

type Outcome = 'renewed' | 'notGiven' | 'noAnswer';

/**
 * Has the servers prove themselves anew long before their proofs run out, so that nobody is asked to see to it: the one
 * in force, and those on which an account waits. A proof that has run out all the same is asked for until it comes.
 */
export class TrustRenewal {
  private readonly services: TrustRenewalServices;
  private readonly running = new InFlight<void>();
  private readonly last = new Map<string, { at: number; outcome: Outcome }>();

  constructor(services: TrustRenewalServices) {
    this.services = services;
  }

  /** For the app, and for the phone's unseen page, which has none of its services. */
  static on(store: SharedPrefsStorageService): TrustRenewal {
    const profiles = new ServerProfileLocalDataSource(store);
    return new TrustRenewal({
      store,
      profiles,
      servers: new ServerProfileRepository(profiles, new EndpointProfileBootstrapDataSource()),
      panelCodes: new PanelCodeResolver(plainClient()),
    });
  }

  /** To be called often. It never fails, and waits only for the server in force. */
  renewWhenDue(): Promise<void> {
    const { store } = this.services;
    const waiting = storedAccounts.read(store).filter((account) => leftASession(store, account));
    for (const { serverId } of waiting) void this.renew(serverId);
    return this.renew(this.inForce);
  }

  private get inForce(): string {
    return this.services.store.getStringValue('active_server_id') ?? '';
  }

  private find(serverId: string): ServerProfileEntity | undefined {
    return this.services.profiles.getAllServers().find(({ id }) => id === serverId);
  }

  private renew(serverId: string): Promise<void> {
    return this.running.share(serverId, () => this.look(serverId));
  }

  private async look(serverId: string): Promise<void> {
    const server = this.find(serverId);
    if (!server) return;
    const holds = ServerProfileEntity.isTrusted(server);
    if (Connectivity.current() === 'none') {
      // The next network is tried at once.
      if (!holds) this.last.delete(serverId);
      return BootstrapRouteGuard.newProofCanNotBeAskedFor();
    }
    if (!this.isDue(serverId, holds)) return;
    const outcome = await this.ask(server);
    this.last.set(serverId, { at: Date.now(), outcome });
    const { store } = this.services;
    const isOver = !BootstrapRouteGuard.hasTrustedActiveBootstrap(store);
    if (outcome === 'notGiven' && isOver && serverId === this.inForce)
      BootstrapRouteGuard.newProofWasNotGiven(store);
  }

  private isDue(serverId: string, holds: boolean): boolean {
    const last = this.last.get(serverId);
    if (!last) return true;
    const pause = last.outcome === 'renewed' ? day : hour;
    return ago(last.at) >= (holds ? pause : minute);
  }

  /** One page at a time. Who had to wait may find it done. */
  private ask(server: ServerProfileEntity): Promise<Outcome> {
    return withLock(`server_proof::${server.id}`, async () => {
      await this.services.store.reload();
      const until = Number(this.find(server.id)?.trustExpiresAt);
      return until > Number(server.trustExpiresAt) ? 'renewed' : this.askItself(server);
    });
  }

  /** At the address at which a person would have it checked. */
  private async askItself(server: ServerProfileEntity): Promise<Outcome> {
    const { store, servers, panelCodes } = this.services;
    try {
      const host = await hostFor(typedAddressOf(store, server), panelCodes);
      return (await servers.renewTrust(server, host)) ? 'renewed' : 'notGiven';
    } catch (error) {
      return isNoAnswer(error) ? 'noAnswer' : 'notGiven';
    }
  }
}

/** A server that is busy, or a page in its place, has not refused a proof. */
function isNoAnswer(error: unknown): boolean {
  if (error instanceof PanelCodeResolveException) return noAnswers.has(error.code);
  if (!(error instanceof CustomerBootstrapTrustException)) return false;
  return error.answer ? error.answer.kind !== 'answered' : noAnswers.has(error.code);
}

const noAnswers: ReadonlySet<string> = new Set([
  'bootstrap_manifest_timeout',
  'bootstrap_manifest_unavailable',
  'panel_code_lookup_unavailable',
]);
