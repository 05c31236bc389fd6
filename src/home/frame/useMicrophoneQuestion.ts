import { useEffect, useState } from 'react';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { PermissionSheets } from '../../account/permissions/PermissionSheets.tsx';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { keyguardChannel } from '../../host/channels/keyguardChannel.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';

/** Explains the microphone once after the sign-in, when nothing else has the person's attention. */
export function useMicrophoneQuestion(): void {
  const isInFront = useIsInFront();
  const isOnScreen = useValue(appLifecycle) === 'resumed';
  const hasAModal = useValue(openModals).length > 0;
  const [isLocked, setLocked] = useState(false);
  useEffect(() => {
    const following = keyguardChannel.locked.subscribe(setLocked);
    return () => following.unsubscribe();
  }, []);

  const isTheMoment = isInFront && isOnScreen && !hasAModal && !isLocked;
  useEffect(() => {
    if (!isTheMoment) return;
    const moment = new AbortController();
    void ask(moment.signal);
    return () => moment.abort();
  }, [isTheMoment]);
}

let hasAskedForNotifications = false;

/** Without them, a call can't show itself while the app is away. */
async function askForNotifications(): Promise<void> {
  if (hasAskedForNotifications) return;
  hasAskedForNotifications = true;
  if ((await PlatformPermissions.status('notifications')) !== 'denied') return;
  const asked = SystemNotices.instance.requestPermission();
  // A browser's question stands beside the page, and may never be answered.
  if (inAndroidHost) await asked;
}

async function ask(moment: AbortSignal): Promise<void> {
  await askForNotifications();
  // The questions about battery limits and calls on a locked phone come next.
  notBuiltYet('alerts');
  const store = prefs();
  if (!(await MicrophoneReadiness.shouldAsk(store))) return;
  if ((await keyguardChannel.isLocked()) || moment.aborted) return;
  void MicrophoneReadiness.markAsked(store);
  if (await PermissionSheets.explain('microphone')) await MicrophoneReadiness.ask();
}
