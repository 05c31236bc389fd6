import { AccountLocalDataSource } from '../account/AccountLocalDataSource.ts';
import { AccountRepository } from '../account/AccountRepository.ts';
import {
  GuestLoginUseCase,
  LoginUseCase,
  LogoutAccountUseCase,
  SignupUseCase,
  SwitchAccountUseCase,
  SwitchServerUseCase,
} from '../account/accountUseCases.ts';
import { EndpointProfileBootstrapDataSource } from '../account/EndpointProfileBootstrapDataSource.ts';
import { SavedLoginStore } from '../account/SavedLoginStore.ts';
import { ServerConfigBloc } from '../account/ServerConfigBloc.ts';
import { ServerProfileLocalDataSource } from '../account/ServerProfileLocalDataSource.ts';
import { ServerProfileRepository } from '../account/ServerProfileRepository.ts';
import {
  GetActiveServerUseCase,
  SaveServerProfileUseCase,
  ValidateServerUseCase,
} from '../account/serverUseCases.ts';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { CustomerSessionStore } from '../account/session/CustomerSessionStore.ts';
import { SessionKeeper } from '../account/session/SessionKeeper.ts';
import { SessionRenewal } from '../account/session/SessionRenewal.ts';
import { updateDio } from '../account/updateDio.ts';
import { ClientErrorReporter } from '../reporting/ClientErrorReporter.ts';
import { ClientPresenceAvailabilityReporter } from '../reporting/ClientPresenceAvailabilityReporter.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { UpdateRepository } from '../reporting/updates/UpdateRepository.ts';
import { getIt } from '../services.ts';
import { browserBackends } from '../storage/browserBackends.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Fills the service container, once. Only the settings store is built here; the others when first asked for. */
export async function configureDependencies(): Promise<void> {
  await getIt.builtNow('SharedPrefsStorageService', () =>
    // Another window may renew the session or change the account, so its tokens are never taken from memory.
    new SharedPrefsStorageService(browserBackends, true).init(),
  );
  const store = getIt.get('SharedPrefsStorageService');

  getIt.lazySingleton('updateDio', () => updateDio(store));
  getIt.lazySingleton('renewsTheSession', () => ({
    renew: () => SessionRenewal.renew(),
    renewSoon: () => SessionKeeper.instance.renewSoon(),
  }));

  getIt.lazySingleton('ServerProfileLocalDataSource', () => new ServerProfileLocalDataSource(store));
  getIt.lazySingleton('ServerBootstrapRemoteDataSource', () => new EndpointProfileBootstrapDataSource());
  getIt.lazySingleton(
    'ServerProfileRepository',
    () =>
      new ServerProfileRepository(
        getIt.get('ServerProfileLocalDataSource'),
        getIt.get('ServerBootstrapRemoteDataSource'),
      ),
  );
  getIt.factory('ServerConfigBloc', () => {
    const servers = getIt.get('ServerProfileRepository');
    return new ServerConfigBloc(
      new GetActiveServerUseCase(servers),
      new SaveServerProfileUseCase(servers),
      new ValidateServerUseCase(servers),
    );
  });

  getIt.lazySingleton('SavedLoginStore', () => new SavedLoginStore(store));
  getIt.lazySingleton('AccountLocalDataSource', () => new AccountLocalDataSource(store));
  getIt.lazySingleton('CustomerSessionStore', () => new CustomerSessionStore(store));
  getIt.lazySingleton(
    'CustomerAuthRemoteDataSource',
    () => new CustomerAuthRemoteDataSource(getIt.get('updateDio'), store),
  );
  getIt.lazySingleton(
    'AccountRepository',
    () =>
      new AccountRepository({
        store,
        accounts: getIt.get('AccountLocalDataSource'),
        servers: getIt.get('ServerProfileLocalDataSource'),
        remote: getIt.get('CustomerAuthRemoteDataSource'),
        sessions: getIt.get('CustomerSessionStore'),
      }),
  );

  getIt.lazySingleton('LoginUseCase', () => new LoginUseCase(getIt.get('AccountRepository')));
  getIt.lazySingleton('GuestLoginUseCase', () => new GuestLoginUseCase(getIt.get('AccountRepository')));
  getIt.lazySingleton('SignupUseCase', () => new SignupUseCase(getIt.get('AccountRepository')));
  getIt.lazySingleton('SwitchAccountUseCase', () => new SwitchAccountUseCase(getIt.get('AccountRepository')));
  getIt.lazySingleton('LogoutAccountUseCase', () => new LogoutAccountUseCase(getIt.get('AccountRepository')));
  getIt.lazySingleton(
    'SwitchServerUseCase',
    () => new SwitchServerUseCase(getIt.get('ServerProfileRepository')),
  );

  getIt.lazySingleton('UpdateClient', () => new UpdateClient(getIt.get('updateDio'), store));
  getIt.lazySingleton('UpdateRepository', () => new UpdateRepository(getIt.get('UpdateClient')));
  getIt.lazySingleton('ClientErrorReporter', () => new ClientErrorReporter());
  getIt.lazySingleton('ClientPresenceAvailabilityReporter', () => new ClientPresenceAvailabilityReporter());
}
