import { BehaviorSubject } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { GuestDoor, type GuestDoorInfo } from '../../account/guests/GuestDoor.ts';
import type { BranchAddressResolver } from '../../account/servers/BranchAddressResolver.ts';
import { BranchFacts } from '../../account/servers/BranchFacts.ts';
import type { PanelCodeResolver } from '../../account/servers/PanelCodeResolver.ts';
import type { ServerConfigBloc } from '../../account/servers/ServerConfigBloc.ts';
import { ServerProfileEntity } from '../../account/servers/ServerProfileEntity.ts';
import type { ServerProfileLocalDataSource } from '../../account/servers/ServerProfileLocalDataSource.ts';
import {
  hostFor,
  isPanelCode,
  panelCodeProblem,
  typedAddressKey,
  typedAddressOf,
} from '../../account/servers/typedServer.ts';
import { ServerAddress } from '../../network/ServerAddress.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

export interface ChosenServer {
  /** As it was typed, tidied. */
  readonly address: string;
  /** What the organisation calls itself. */
  readonly name: string;
  readonly host: string;
  /** The branch's code; empty for a server that has only one branch. */
  readonly panelCode: string;
}

export interface WaysIn extends BranchFacts {
  readonly guestDoor: GuestDoorInfo | null;
}

export interface ServerChoiceServices {
  store: SharedPrefsStorageService;
  config: Pick<ServerConfigBloc, 'state' | 'validateAndSaveServer'>;
  profiles: Pick<ServerProfileLocalDataSource, 'getActiveServer' | 'getAllServers'>;
  panelCodes: Pick<PanelCodeResolver, 'resolve'>;
  branches: Pick<BranchAddressResolver, 'codeFor' | 'warm'>;
}

const onlyByPassword: WaysIn = { activationCodes: false, passwordsFromWorkplace: false, guestDoor: null };

/** The server that somebody wants to sign in to: found by what they typed, proven, and asked for its ways in. */
export class ServerChoice {
  readonly server = new BehaviorSubject<ChosenServer | null>(null);
  readonly ways = new BehaviorSubject<WaysIn>(onlyByPassword);

  private readonly services: ServerChoiceServices;
  private wanted = '';
  private choosing = new AbortController();
  private proven: { address: string; id: string } | null = null;

  constructor(services: ServerChoiceServices) {
    this.services = services;
  }

  /** The server in force is there at once, to be proven when something is about to be sent to it. */
  remember(): void {
    const { profiles, branches } = this.services;
    const profile = profiles.getActiveServer();
    if (!profile) return;
    const address = this.addressOf(profile);
    const { host, code } = partsOf(address, profile);
    this.wanted = address;
    this.server.next({ address, name: profile.name, host, panelCode: code });
    branches.warm(host);
    void this.take(address, profile);
  }

  /** The server that has proven itself for the address shown, since this page was opened. Empty for none. */
  get provenId(): string {
    return this.proven && this.proven.address === this.server.value?.address ? this.proven.id : '';
  }

  addressOf(profile: ServerProfileEntity): string {
    return typedAddressOf(this.services.store, profile);
  }

  /** The server of this id, or else the one that was in use last, if its proof has run out. */
  expired(id?: string): ServerProfileEntity | null {
    const { store, profiles } = this.services;
    const all = profiles.getAllServers().toSorted((a, b) => Number(b.lastUsedAt) - Number(a.lastUsedAt));
    const wanted = id ?? store.getStringValue('active_server_id') ?? all[0]?.id;
    return all.find((one) => one.id === wanted && !ServerProfileEntity.isTrusted(one)) ?? null;
  }

  /** What is wrong, in words; null once the server is proven and in force. It overtakes the choice before it. */
  async choose(typed: string): Promise<string | null> {
    const { store, config } = this.services;
    const address = ServerAddress.tidy(typed);
    this.cancel();
    if (this.isInForce(address)) return null;
    const { signal } = this.choosing;
    this.wanted = address;
    let host: string;
    try {
      host = await hostFor(address, this.services.panelCodes);
    } catch (error) {
      return panelCodeProblem(error);
    }
    const profile = signal.aborted ? null : await config.validateAndSaveServer(host, signal);
    const { value: outcome } = config.state;
    if (signal.aborted) return t('signIn.addressFirst');
    if (!profile) return outcome.kind === 'ServerConfigError' ? outcome.message : t('signIn.addressFirst');
    this.proven = { address, id: profile.id };
    await store.setStringValue(typedAddressKey(profile), address);
    await this.take(address, profile);
    return null;
  }

  /** A server that is still to answer changes nothing when it does. */
  cancel(): void {
    this.choosing.abort();
    this.choosing = new AbortController();
    this.wanted = this.server.value?.address ?? '';
  }

  /** Places for guests come and go. */
  async lookAtTheGuestDoor(): Promise<void> {
    const { server, ways } = this;
    if (!server.value) return;
    const { host, panelCode } = server.value;
    const door = await GuestDoor.ask(panelCode, host);
    if (server.value.host === host) ways.next({ ...ways.value, guestDoor: door.open ? door : null });
  }

  /** Another server may have been put in force since this one was proven. */
  private isInForce(address: string): boolean {
    const { store, profiles } = this.services;
    return (
      this.server.value?.address === address &&
      this.proven?.address === address &&
      this.proven.id === profiles.getActiveServer()?.id &&
      BootstrapRouteGuard.hasTrustedActiveBootstrap(store)
    );
  }

  private async take(address: string, profile: ServerProfileEntity): Promise<void> {
    const { host, code } = partsOf(address, profile);
    const panelCode = code || ((await this.services.branches.codeFor(host)) ?? '');
    if (address !== this.wanted) return;
    if (this.server.value?.address !== address) this.ways.next(onlyByPassword);
    this.server.next({ address, name: profile.name, host, panelCode });
    void this.askForTheWays(host, panelCode);
  }

  private async askForTheWays(host: string, panelCode: string): Promise<void> {
    const [facts, door] = await Promise.all([
      BranchFacts.ask(panelCode, host),
      GuestDoor.ask(panelCode, host),
    ]);
    if (this.server.value?.host !== host || this.server.value.panelCode !== panelCode) return;
    this.ways.next({ ...onlyByPassword, ...facts, guestDoor: door.open ? door : null });
  }
}

function partsOf(address: string, profile: ServerProfileEntity): { host: string; code: string } {
  return isPanelCode(address)
    ? { host: new URL(profile.baseUrl).host, code: address }
    : ServerAddress.split(address);
}
