import { permissionsChannel } from '../../host/channels/permissionsChannel.ts';
import type { AppPermission } from './AppPermission.ts';
import { devicePermissions } from './devicePermissions.ts';
import { PermissionSheets } from './PermissionSheets.tsx';

/** What the device allows the app. Nothing here throws; what can't be told counts as denied. */
export const PlatformPermissions = {
  ...devicePermissions,

  /** Opens the app's page in the phone's settings. A browser opens no settings: there, a sheet tells where they are. */
  async openSettings(about: AppPermission = 'location'): Promise<void> {
    if (!(await permissionsChannel.openSettings())) await PermissionSheets.browserGuidance(about);
  },
};
