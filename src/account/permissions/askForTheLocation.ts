/*
 * Leads the person from a sheet with reasons through the device's question to the settings.
 * `isWanted` is asked again between the waits, so that no further question or sheet opens once
 * nobody wants the answer.
 */
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { type AppPermissionOutcome, AppPermissionRequester } from './AppPermissionRequester.ts';
import { PermissionSheets } from './PermissionSheets.tsx';
import { PlatformPermissions } from './PlatformPermissions.ts';

/** The whole way: why the app wants it, the device's own question, and the settings where only they can help. */
export async function askForTheLocation(
  store: SharedPrefsStorageService,
  isWanted = () => true,
): Promise<AppPermissionOutcome> {
  const requester = new AppPermissionRequester(store);
  // Whoever has refused before, or allows it already, gets no reasons.
  const needsReasons = requester.refusalCount === 0 && (await requester.check()) !== 'granted';
  if (!isWanted()) return 'denied';
  if (needsReasons && !(await PermissionSheets.explain('location'))) return 'denied';
  if (!isWanted()) return 'denied';
  const outcome = await requester.request();
  if (outcome !== 'needsSettings' || !isWanted()) return outcome;
  await PermissionSheets.openSettingsGuidance(() => PlatformPermissions.openSettings('location'));
  // The person may have changed the setting meanwhile, so the earlier `needsSettings` no longer
  // counts.
  return requester.check();
}
