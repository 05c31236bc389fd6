import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { CallLauncher } from '../calls/CallLauncher.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { BaseResponsiveFramework } from '../ui/layout/AppResponsive.ts';
import { showDialog } from '../ui/layout/modals.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import type { WaysToReach } from './profile/ProfileActions.tsx';
import { PublicProfilePage } from './profile/PublicProfilePage.tsx';

/**
 * A colleague's public card: a page on a phone, a dialog where there is room. Resolves when it is closed. `write` opens
 * the conversation with them, and is left out where the card lies over that.
 */
export function openUserProfile(userId: number, write?: (name: string) => unknown): Promise<void> {
  const { mayOpenPrivateChat, callStart } = AppPermissions.of(prefs());
  const ways: WaysToReach = {
    onMessage: write,
    messageClosed: write !== undefined && !mayOpenPrivateChat,
    onCall: callStart ? (name) => void CallLauncher.confirmAndCall(name, userId) : undefined,
  };
  const asDialog = !BaseResponsiveFramework.isSmallThanTablet();
  const page = (close: () => void) => <PublicProfilePage {...{ userId, ways, asDialog, close }} />;
  return asDialog ? showDialog(page, { maxWidth: 440, barrierColor: 'rgb(0 0 0 / 62%)' }) : pushPage(page);
}
