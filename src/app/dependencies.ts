import { ClientErrorReporter } from '../reporting/ClientErrorReporter.ts';
import { ClientPresenceAvailabilityReporter } from '../reporting/ClientPresenceAvailabilityReporter.ts';
import { getIt } from '../services.ts';
import { browserBackends } from '../storage/browserBackends.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Fills the service container, once. Only the settings store is built here; the others when first asked for. */
export async function configureDependencies(): Promise<void> {
  await getIt.builtNow('SharedPrefsStorageService', () =>
    new SharedPrefsStorageService(browserBackends).init(),
  );
  getIt.lazySingleton('ClientErrorReporter', () => new ClientErrorReporter());
  getIt.lazySingleton('ClientPresenceAvailabilityReporter', () => new ClientPresenceAvailabilityReporter());
}
