import { AccountRepository } from '../account/AccountRepository.ts';
import {
  GuestLoginUseCase,
  LoginUseCase,
  SignupUseCase,
  SwitchAccountUseCase,
  SwitchServerUseCase,
} from '../account/accountUseCases.ts';
import { RenewsTheSession } from '../account/requests/AuthInterceptor.ts';
import { makeUpdateDio, updateDio } from '../account/requests/updateDio.ts';
import { AccountLocalDataSource, type LocalAccountData } from '../account/saved/AccountLocalDataSource.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import { EndpointProfileBootstrapDataSource } from '../account/servers/EndpointProfileBootstrapDataSource.ts';
import { ServerConfigBloc } from '../account/servers/ServerConfigBloc.ts';
import { ServerProfileLocalDataSource } from '../account/servers/ServerProfileLocalDataSource.ts';
import { ServerProfileRepository } from '../account/servers/ServerProfileRepository.ts';
import {
  type ReportsAFailure,
  SaveServerProfileUseCase,
  ValidateServerUseCase,
} from '../account/servers/serverUseCases.ts';
import type { AccountHooks } from '../account/session/AccountHooks.ts';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { CustomerSessionStore } from '../account/session/CustomerSessionStore.ts';
import { SessionKeeper } from '../account/session/SessionKeeper.ts';
import { SessionRenewal } from '../account/session/SessionRenewal.ts';
import { TrustRenewal } from '../account/trust/TrustRenewal.ts';
import { tellOfLeavings } from '../account/visit/tellOfLeavings.ts';
import { quietly } from '../network/quietly.ts';
import { ClientErrorReporter } from '../reporting/ClientErrorReporter.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { UpdateRepository } from '../reporting/updates/UpdateRepository.ts';
import { getIt } from '../services.ts';
import { browserBackends } from '../storage/browserBackends.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { reportWhenWeCan } from './guardedZone.ts';

/** Loaded when something happens to an account, and never for the first page. */
const aroundTheAccount = () => import('./shell/aroundTheAccount.ts');
/**
 * The import is repeated at each call, but a module that has loaded once is not loaded again. If
 * loading fails, the promise rejects, and with it the hook that was called.
 */
const hooks = async () => (await aroundTheAccount()).accountHooks;

/**
 * The same object goes to CustomerAuthRemoteDataSource and to AccountRepository. Its methods may
 * be called before the code behind them has loaded, as each waits for that by itself.
 */
const accountHooks: AccountHooks = {
  // Gives the caller nothing to wait for: it returns before the live link has been started. The
  // loading runs inside quietly as well as the call.
  startLiveLink: () => void quietly(async () => (await hooks()).startLiveLink()),
  recordAction: async (action) => (await hooks()).recordAction(action),
  sendPendingReports: () => void quietly(async () => (await hooks()).sendPendingReports()),
  // A promise even for a yes or no, since the code may have to load first. It must be awaited: the
  // promise itself is truthy whatever the answer.
  isOnTheAir: async () => (await hooks()).isOnTheAir(),
  isCarried: async () => (await hooks()).isCarried(),
  makeWay: async () => (await hooks()).makeWay(),
  noteSignedOut: async () => (await hooks()).noteSignedOut(),
  pushToken: async () => (await hooks()).pushToken(),
  heardOfMe: async (me) => (await hooks()).heardOfMe(me),
  keepFixForLater: async (fix) => (await hooks()).keepFixForLater(fix),
};

/**
 * Handed to AccountLocalDataSource, which can thus be built without loading the code that clears
 * up after an account. The deletion is done when the promise resolves, not when the method
 * returns.
 */
const localAccountData: LocalAccountData = {
  logoutAccount: async (id) => (await aroundTheAccount()).localAccountData.logoutAccount(id),
  deleteAccount: async (id) => (await aroundTheAccount()).localAccountData.deleteAccount(id),
};

/**
 * Marks these failures as not fatal. ClientErrorReporter is registered last of all, and
 * reportWhenWeCan drops whatever comes before that.
 */
const report: ReportsAFailure = (error, source) => reportWhenWeCan(error, { fatal: false, source });

/** Fills the service container, once. Only the settings store is built here; the others when first asked for. */
export async function configureDependencies(): Promise<void> {
  // Awaited before anything else is registered, since the next line takes the store out again.
  // Should this reject, configureDependencies rejects too and registers none of the rest.
  await getIt.builtNow(SharedPrefsStorageService, () =>
    new SharedPrefsStorageService(browserBackends).init(),
  );
  const store = getIt.get(SharedPrefsStorageService);
  // Also those subjects forget that nothing has asked for since the app was opened.
  tellOfLeavings(async (leaving) => (await aroundTheAccount()).letTheSubjectsForget(leaving));

  // The imported updateDio serves as the key here. What getIt.get(updateDio) gives is the result
  // of makeUpdateDio.
  getIt.lazySingleton(updateDio, () => makeUpdateDio(store));
  // SessionKeeper.instance is read when renewSoon is called, not when this object is built.
  getIt.lazySingleton(RenewsTheSession, () => ({
    renew: (refusedToken, refusal) => SessionRenewal.renew(refusedToken, refusal),
    renewSoon: () => SessionKeeper.instance.renewSoon(),
  }));

  getIt.lazySingleton(ServerProfileLocalDataSource, () => new ServerProfileLocalDataSource(store));
  getIt.lazySingleton(EndpointProfileBootstrapDataSource, () => new EndpointProfileBootstrapDataSource());
  // Both sources come from the container, so the repository works on the same
  // ServerProfileLocalDataSource that AccountRepository gets below.
  getIt.lazySingleton(
    ServerProfileRepository,
    () =>
      new ServerProfileRepository(
        getIt.get(ServerProfileLocalDataSource),
        getIt.get(EndpointProfileBootstrapDataSource),
      ),
  );
  getIt.lazySingleton(TrustRenewal, () => TrustRenewal.on(store));
  // A factory, unlike its neighbours: each run of this function makes a new bloc with new use
  // cases, while the repository behind them comes from the container.
  getIt.factory(ServerConfigBloc, () => {
    const servers = getIt.get(ServerProfileRepository);
    return new ServerConfigBloc(
      new SaveServerProfileUseCase(servers, report),
      new ValidateServerUseCase(servers, report),
    );
  });

  getIt.lazySingleton(SavedLoginStore, () => new SavedLoginStore(store));
  getIt.lazySingleton(AccountLocalDataSource, () => new AccountLocalDataSource(store, localAccountData));
  getIt.lazySingleton(CustomerSessionStore, () => new CustomerSessionStore(store));
  // Fetches the client through getIt, and so shares it with UpdateClient.
  getIt.lazySingleton(
    CustomerAuthRemoteDataSource,
    () => new CustomerAuthRemoteDataSource(getIt.get(updateDio), store, accountHooks),
  );
  // The first request for this also asks the container for the four parts named here, and the
  // remote one asks for the client in turn. None of them may ask for AccountRepository while being
  // built, or the two would wait on each other in a circle.
  getIt.lazySingleton(
    AccountRepository,
    () =>
      new AccountRepository({
        store,
        accounts: getIt.get(AccountLocalDataSource),
        servers: getIt.get(ServerProfileLocalDataSource),
        remote: getIt.get(CustomerAuthRemoteDataSource),
        sessions: getIt.get(CustomerSessionStore),
        hooks: accountHooks,
      }),
  );

  // The use cases for login, guest login, signup and switching accounts share one
  // AccountRepository. Switching servers works on ServerProfileRepository instead.
  getIt.lazySingleton(LoginUseCase, () => new LoginUseCase(getIt.get(AccountRepository)));
  getIt.lazySingleton(GuestLoginUseCase, () => new GuestLoginUseCase(getIt.get(AccountRepository)));
  getIt.lazySingleton(SignupUseCase, () => new SignupUseCase(getIt.get(AccountRepository)));
  getIt.lazySingleton(SwitchAccountUseCase, () => new SwitchAccountUseCase(getIt.get(AccountRepository)));
  getIt.lazySingleton(SwitchServerUseCase, () => new SwitchServerUseCase(getIt.get(ServerProfileRepository)));

  getIt.lazySingleton(UpdateClient, () => new UpdateClient(getIt.get(updateDio), store));
  getIt.lazySingleton(UpdateRepository, () => new UpdateRepository(getIt.get(UpdateClient)));
  getIt.lazySingleton(ClientErrorReporter, () => new ClientErrorReporter());
}
