/*
 * Puts the state of the connected system into words for the settings list and its own page.
 */
import { ConnectedSystem } from '../../account/servers/ConnectedSystem.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

/** The business software that a branch without a connection is told of. */
export const firstConnectedApp = 'Velmora';

export function connectionName(system: ConnectedSystem): string {
  // The callback words the case where more names exist than the line shows; a missing line falls
  // back to a text for an unnamed system.
  const line = ConnectedSystem.oneLine(system, (name, count) => t('connectedApps.andMore', { name, count }));
  return line ?? t('connectedApps.unnamed');
}

export function connectedAppsSubtitle(system: ConnectedSystem): string {
  return system.connected
    ? t('settings.connectedAppsOn', { name: connectionName(system) })
    : t('settings.connectedAppsOff');
}
