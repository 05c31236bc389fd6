import { appVersion } from '../host/appVersion.ts';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import { AskedEarly } from '../network/AskedEarly.ts';
import { buildSettings } from '../network/buildSettings.ts';
import { UpdateRepository } from '../reporting/updates/UpdateRepository.ts';
import { WhichBuildIsThis } from '../reporting/updates/WhichBuildIsThis.ts';
import { getIt } from '../services.ts';
import type { EntryState } from './EntryFlow.ts';

/** An update that is only offered stops nobody. */
export const stopsTheApp = (word: EntryState | null): boolean =>
  word !== null && (word.kind !== 'update' || word.force);

/** What the server has to say before anybody comes in; null for nothing. */
export const theServersWord = new AskedEarly(async (): Promise<EntryState | null> => {
  const updates = getIt.get(UpdateRepository);
  const id = buildSettings.updateProjectId;
  const [maintenance, version] = await Promise.all([
    updates.checkMaintenance(id),
    // A page is always as new as its server: only an installed app can be behind.
    inAndroidHost ? updates.checkVersion(id) : null,
  ]);
  if (maintenance.ok && maintenance.value.maintenance) {
    return { kind: 'maintenance', message: maintenance.value.message };
  }
  if (!version?.ok || !WhichBuildIsThis.isBehind(appVersion, version.value.version)) return null;
  const sources = await updates.getAppSources(id);
  return {
    kind: 'update',
    version: version.value.version,
    force: version.value.forceUpdate,
    sources: sources.ok ? sources.value : null,
  };
});
