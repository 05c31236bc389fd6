import { BehaviorSubject } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { GuestDoor, type GuestDoorInfo } from '../../account/guests/GuestDoor.ts';
import type { BranchAddressResolver } from '../../account/servers/BranchAddressResolver.ts';
import { BranchFacts } from '../../account/servers/BranchFacts.ts';
import {
  PanelCodeResolveException,
  type PanelCodeResolver,
} from '../../account/servers/PanelCodeResolver.ts';
import type { ServerConfigBloc } from '../../account/servers/ServerConfigBloc.ts';
import type { ServerProfileEntity } from '../../account/servers/ServerProfileEntity.ts';
import type { ServerProfileLocalDataSource } from '../../account/servers/ServerProfileLocalDataSource.ts';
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
  profiles: Pick<ServerProfileLocalDataSource, 'getActiveServer'>;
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
  /** Since this page was opened. */
  private provenId: string | null = null;

  constructor(services: ServerChoiceServices) {
    this.services = services;
  }

  /** The server in force is there at once, to be proven when something is about to be sent to it. */
  remember(): void {
    const { store, profiles, branches } = this.services;
    const profile = profiles.getActiveServer();
    if (!profile) return;
    const typed = store.getStringValue(typedAddressKey(profile));
    const address = typed ?? new URL(profile.baseUrl).host;
    const { host, code } = partsOf(address, profile);
    this.wanted = address;
    this.server.next({ address, name: profile.name, host, panelCode: code });
    branches.warm(host);
    void this.take(address, profile);
  }

  /** What is wrong, in words; null once the server is proven and in force. */
  async choose(typed: string): Promise<string | null> {
    const { store, config, profiles } = this.services;
    const address = ServerAddress.tidy(typed);
    if (this.isInForce(address)) return null;
    this.wanted = address;
    let host: string;
    try {
      host = await this.hostFor(address);
    } catch (error) {
      return panelCodeProblem(error);
    }
    await config.validateAndSaveServer(host);
    const { value: outcome } = config.state;
    const profile = profiles.getActiveServer();
    if (outcome.kind === 'ServerConfigError') return outcome.message;
    if (!profile) return t('signIn.addressFirst');
    this.provenId = profile.id;
    await store.setStringValue(typedAddressKey(profile), address);
    await this.take(address, profile);
    return null;
  }

  /** Places for guests come and go. */
  async lookAtTheGuestDoor(): Promise<void> {
    const { server, ways } = this;
    if (!server.value) return;
    const { host, panelCode } = server.value;
    const door = await GuestDoor.ask(panelCode, host);
    if (server.value.host === host) ways.next({ ...ways.value, guestDoor: door.open ? door : null });
  }

  /** Another window may have put another server in force since it was proven here. */
  private isInForce(address: string): boolean {
    const { store, profiles } = this.services;
    return (
      this.server.value?.address === address &&
      this.provenId === profiles.getActiveServer()?.id &&
      BootstrapRouteGuard.hasTrustedActiveBootstrap(store)
    );
  }

  private async hostFor(address: string): Promise<string> {
    if (!isPanelCode(address)) return ServerAddress.split(address).host;
    return (await this.services.panelCodes.resolve(address)).customerDomain;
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

/** Kept for each server, so that nobody types an address twice, also after everybody has signed out. */
const typedAddressKey = ({ id }: ServerProfileEntity): string => `typed_server_address::${id}`;

const isPanelCode = (address: string): boolean => !/[./:]/.test(address);

function partsOf(address: string, profile: ServerProfileEntity): { host: string; code: string } {
  return isPanelCode(address)
    ? { host: new URL(profile.baseUrl).host, code: address }
    : ServerAddress.split(address);
}

function panelCodeProblem(error: unknown): string {
  const reason = error instanceof PanelCodeResolveException ? error.code : null;
  if (reason === 'panel_code_required') return t('signIn.enterPanelCode');
  return t(reason === 'panel_code_not_found' ? 'signIn.codeNotFound' : 'signIn.codeServiceUnreachable');
}
