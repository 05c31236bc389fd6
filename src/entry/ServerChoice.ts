import { BehaviorSubject } from 'rxjs';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import type { BranchAddressResolver } from '../account/BranchAddressResolver.ts';
import type { BranchFacts } from '../account/BranchFacts.ts';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { GuestDoor, type GuestDoorInfo } from '../account/GuestDoor.ts';
import { PanelCodeResolveException, type PanelCodeResolver } from '../account/PanelCodeResolver.ts';
import type { ServerConfigBloc } from '../account/ServerConfigBloc.ts';
import type { ServerProfileLocalDataSource } from '../account/ServerProfileLocalDataSource.ts';
import { ServerAddress } from '../network/ServerAddress.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';

export interface ChosenServer {
  /** As it was typed, tidied. */
  readonly address: string;
  /** With its port, where that isn't the usual one. */
  readonly host: string;
  /** The branch's code; empty for a server that has only one branch. */
  readonly panelCode: string;
  /** What the organisation calls itself. */
  readonly name: string;
}

export interface WaysIn extends BranchFacts {
  /** Null while the door is closed. */
  readonly guestDoor: GuestDoorInfo | null;
}

const onlyByPassword: WaysIn = { activationCodes: false, passwordsFromWorkplace: false, guestDoor: null };

export interface ServerChoiceServices {
  store: SharedPrefsStorageService;
  config: Pick<ServerConfigBloc, 'state' | 'validateAndSaveServer'>;
  profiles: Pick<ServerProfileLocalDataSource, 'getActiveServer'>;
  panelCodes: Pick<PanelCodeResolver, 'resolve'>;
  branches: Pick<BranchAddressResolver, 'codeFor' | 'warm'>;
}

/** The server that somebody wants to sign in to: found by what they typed, proven, and asked for its ways in. */
export class ServerChoice {
  readonly server = new BehaviorSubject<ChosenServer | null>(null);
  readonly ways = new BehaviorSubject<WaysIn>(onlyByPassword);

  private readonly services: ServerChoiceServices;
  /** Proven since this page was opened. Another window may have put another server in force since. */
  private provenId: string | null = null;
  private latest = 0;

  constructor(services: ServerChoiceServices) {
    this.services = services;
  }

  /** The server used last is there at once. It proves itself again before anything is sent to it. */
  async remember(): Promise<void> {
    const { store, profiles, branches } = this.services;
    const profile = profiles.getActiveServer();
    if (!profile || !BootstrapRouteGuard.hasTrustedActiveBootstrap(store)) return;
    const address = store.getStringValue(typedAddressKey(profile.id)) ?? new URL(profile.baseUrl).host;
    const { host, code } = ServerAddress.split(address);
    const at = isPanelCode(address) ? { host: new URL(profile.baseUrl).host, code: address } : { host, code };
    const run = ++this.latest;
    this.server.next({ address, host: at.host, panelCode: at.code, name: profile.name });
    branches.warm(at.host);
    const panelCode = at.code || ((await branches.codeFor(at.host)) ?? '');
    if (run !== this.latest) return;
    this.server.next({ address, host: at.host, panelCode, name: profile.name });
    await this.askForTheWays();
  }
}
