import { BehaviorSubject } from 'rxjs';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import type { SessionRenewalOutcome } from '../account/session/HowRenewalsWent.ts';
import { sessionHasRunOut } from '../account/session/sessionHasRunOut.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { WhereALaunchLands } from '../calls/WhereALaunchLands.ts';
import { ago } from '../host/ago.ts';
import { quietly } from '../network/quietly.ts';
import type { AppSourcesEntity } from '../reporting/updates/AppSourcesEntity.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { anSosIsStored } from './anSosIsStored.ts';
import { hadAnSos } from './hadAnSos.ts';
import { stopsTheApp, theServersWord } from './theServersWord.ts';

export type EntryState =
  | { kind: 'looking' }
  | { kind: 'maintenance'; message: string }
  | { kind: 'update'; version: string; force: boolean; sources: AppSourcesEntity | null }
  | { kind: 'done'; goTo: '/ptt' | '/ptt/ringing' | SignInPage };

type SignInPage = '/server_setup' | `/server_setup?notice=${'password_due' | 'sos_stopped'}`;

interface EntryServices {
  store: SharedPrefsStorageService;
  renew: () => Promise<SessionRenewalOutcome>;
  renewTrust: () => Promise<void>;
  /** The server lets nobody in, and said so when the app was open already. */
  aLateWord: () => Promise<void>;
}

/** Without a network the app opens all the same, and soon: for all questions together. */
const patience = 3_000;

/** Decides where the app begins: with what the server has to say first, at the sign-in, or at the channels. */
export class EntryFlow {
  readonly state = new BehaviorSubject<EntryState>({ kind: 'looking' });
  private readonly services: EntryServices;

  constructor(services: EntryServices) {
    this.services = services;
  }

  async look(): Promise<void> {
    this.state.next({ kind: 'looking' });
    const { store } = this.services;
    const since = theServersWord.askedAt;
    const isTrusted = () => BootstrapRouteGuard.hasTrustedActiveBootstrap(store);
    if (!isTrusted()) await Promise.race([this.services.renewTrust(), patienceEnds(since)]);
    if (!isTrusted()) return this.goOn(since);
    const word = theServersWord.ask();
    const notice = await Promise.race([word, patienceEnds(since)]);
    // Whoever calls for help is let in, and hears of it once that is over.
    if (notice && !anSosIsStored()) return this.state.next(notice);
    await this.goOn(since);
    void quietly(async () => stopsTheApp(await word) && (await this.services.aLateWord()));
  }

  /** Leads on to the app or the sign-in. Called, too, when an offered update is put off. */
  async goOn(since = Date.now()): Promise<void> {
    const { store } = this.services;
    const mustChange = store.getBoolValue('is_user_login') && store.getBoolValue('must_change_password');
    // Whoever is in the app already chooses their new password there.
    const isLeftOver = mustChange && !AccountVisit.current.value;
    const whyTheyAreOut = isLeftOver && (hadAnSos(store) ? 'sos_stopped' : 'password_due');
    if (isLeftOver) await BootstrapRouteGuard.clearStaleSignIn(store, 'leadsNowhere');
    if (BootstrapRouteGuard.hasRoutableSignedInAccount(store) && sessionHasRunOut(store)) {
      await Promise.race([this.services.renew(), patienceEnds(since)]);
    }
    const signedIn = BootstrapRouteGuard.hasRoutableSignedInAccount(store);
    const home = signedIn && (await WhereALaunchLands.onTheCall(store)) ? '/ptt/ringing' : '/ptt';
    const signIn = whyTheyAreOut ? (`/server_setup?notice=${whyTheyAreOut}` as const) : '/server_setup';
    this.state.next({ kind: 'done', goTo: signedIn ? home : signIn });
  }

  /** Away from a server that lets nobody in for now. Its account waits there. */
  async leaveTheServer(): Promise<void> {
    await BootstrapRouteGuard.clearActiveBootstrap(this.services.store);
    await this.goOn();
  }
}

const patienceEnds = (since: number) =>
  new Promise<null>((resolve) => setTimeout(resolve, patience - ago(since), null));
