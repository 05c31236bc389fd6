import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

interface Asking {
  /** What to say when the person refuses. */
  readonly refused: TextKey;
  /** Nobody is told about a page that they have left. */
  readonly isWanted: () => boolean;
  readonly permissions?: Pick<typeof PlatformPermissions, 'status' | 'request' | 'openSettings'> | undefined;
}

/** Nobody goes on a channel who allows no microphone. Asks for it, and says what to do where it stays closed. */
export async function mayUseTheMicrophone(asking: Asking): Promise<boolean> {
  const { refused, isWanted, permissions = PlatformPermissions } = asking;
  if ((await permissions.status('microphone')) === 'granted') return true;
  const answer = await permissions.request('microphone');
  if (answer === 'granted' || !isWanted()) return answer === 'granted';
  if (answer === 'permanentlyDenied') {
    AppNotifications.instance.show(t('permission.microphoneBlocked'), {
      type: 'error',
      actionLabel: t('action.openSettings'),
      onAction: () => void permissions.openSettings('microphone'),
    });
  } else {
    AppNotifications.instance.error(t(refused));
  }
  return false;
}
