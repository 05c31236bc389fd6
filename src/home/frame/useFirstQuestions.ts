import { useEffect } from 'react';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { PermissionSheets } from '../../account/permissions/PermissionSheets.tsx';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { BeingWokenAfterAQuietAfternoon } from '../../alerts/reachability/BeingWokenAfterAQuietAfternoon.ts';
import { CallsOnALockedPhone } from '../../alerts/reachability/CallsOnALockedPhone.ts';
import { TheRightMomentToAsk } from '../../alerts/reachability/TheRightMomentToAsk.ts';
import { useTurnOf } from '../../calls/interruptions/useTurnOf.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';

/** Asks after the sign-in for what it takes to be reached and heard: each once, when nothing else has the person's attention. */
export function useFirstQuestions(): void {
  const isInFront = useIsInFront();
  const isOnScreen = useValue(appLifecycle) === 'resumed';
  const hasAModal = useValue(openModals).length > 0;
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  const isItsTurn = useTurnOf('firstQuestion') === 'now';

  const isTheMoment = isInFront && isOnScreen && !hasAModal && !isLocked && isItsTurn;
  useEffect(() => {
    if (!isTheMoment) return;
    const moment = new AbortController();
    void ask(moment.signal);
    return () => moment.abort();
  }, [isTheMoment]);
}

let hasAskedForNotifications = false;

/** Without them, a call can't show itself while the app is away. */
async function askForNotifications(moment: AbortSignal): Promise<void> {
  if (hasAskedForNotifications || (await PlatformPermissions.status('notifications')) !== 'denied') return;
  if (moment.aborted) return;
  hasAskedForNotifications = true;
  const asked = SystemNotices.instance.requestPermission();
  // A browser's question stands beside the page, and may never be answered.
  if (inAndroidHost) await asked;
}

async function ask(moment: AbortSignal): Promise<void> {
  await askForNotifications(moment);
  const store = prefs();
  const isTheMoment = () => TheRightMomentToAsk.wait(() => !moment.aborted, store);

  if (await BeingWokenAfterAQuietAfternoon.shouldAsk(store)) {
    if (!(await isTheMoment())) return;
    await BeingWokenAfterAQuietAfternoon.askOnce(store);
  }
  if (await CallsOnALockedPhone.shouldExplain(store)) {
    if (!(await isTheMoment())) return;
    void CallsOnALockedPhone.markExplained(store);
    // A sheet ends this moment. The next begins when it has closed.
    await PermissionSheets.explainFullScreenCalls(CallsOnALockedPhone.openTheSetting);
  }
  // In this order: whoever joins a channel at once has allowed it by then.
  if (!(await isTheMoment()) || !(await MicrophoneReadiness.shouldAsk(store)) || moment.aborted) return;
  void MicrophoneReadiness.markAsked(store);
  if (await PermissionSheets.explain('microphone')) await MicrophoneReadiness.ask();
}
