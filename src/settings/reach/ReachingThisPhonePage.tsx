/*
 * Lists what decides whether calls and notices reach this device, each with its state and a button
 * to change it. A table describes the rows, and the shared reading supplies a yes or no for each.
 * A button runs its row's change and then reads everything again, so the new state shows without
 * leaving the page. In a browser only notices and the microphone are listed, followed by a note.
 */
import BatteryIcon from '~icons/material-symbols/battery-charging-full-rounded';
import MicrophoneIcon from '~icons/material-symbols/mic-outline-rounded';
import BellIcon from '~icons/material-symbols/notifications-outline-rounded';
import RingIcon from '~icons/material-symbols/ring-volume-outline-rounded';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { BeingWokenAfterAQuietAfternoon } from '../../alerts/reachability/BeingWokenAfterAQuietAfternoon.ts';
import { CallsOnALockedPhone } from '../../alerts/reachability/CallsOnALockedPhone.ts';
import { HowReachableThisPhoneIs } from '../../alerts/reachability/HowReachableThisPhoneIs.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { LoadingView } from '../../ui/elements/LoadingView.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { FactRow } from './FactRow.tsx';
import { useEachReturn } from './useEachReturn.ts';

/**
 * `fact` is both the React key and the field looked up in the reading, so it must name one of its
 * fields. Each `change` must return a promise, because the button chains the next reading to it,
 * and it is called without its class, so it can't rely on `this`. `changeNotices` and
 * `changeMicrophone` can be named here only because function declarations are hoisted; as `const`
 * arrows further down they would throw while the module loads.
 */
const rows = [
  {
    fact: 'fullScreenCalls',
    icon: RingIcon,
    title: 'permission.fullScreenCalls.title',
    on: 'permission.fullScreenCalls.on',
    off: 'permission.fullScreenCalls.off',
    change: CallsOnALockedPhone.openTheSetting,
    isShown: inAndroidHost,
    testId: 'reach-full-screen-calls',
  },
  {
    fact: 'notices',
    icon: BellIcon,
    title: 'permission.notifications.title',
    on: 'reach.notices.on',
    off: 'reach.notices.off',
    change: changeNotices,
    isShown: true,
    testId: 'reach-notices',
  },
  {
    fact: 'microphone',
    icon: MicrophoneIcon,
    title: 'permission.microphone.title',
    on: 'reach.microphone.on',
    // A browser says the same of one that isn't there.
    off: inAndroidHost ? 'reach.microphone.off' : 'ptt.noMicrophoneHint',
    change: changeMicrophone,
    isShown: true,
    testId: 'reach-microphone',
  },
  {
    fact: 'batteryExempt',
    icon: BatteryIcon,
    title: 'reach.battery.title',
    on: 'reach.battery.on',
    off: 'reach.battery.off',
    change: BeingWokenAfterAQuietAfternoon.askAgain,
    isShown: inAndroidHost,
    testId: 'reach-battery',
  },
] as const;

/** What decides whether calls and notices get through, and the way to change each. */
export function ReachingThisPhonePage() {
  useEachReturn(HowReachableThisPhoneIs.read);
  // Empty until the first reading has arrived, which shows the loading view instead of marking
  // every row as wrong.
  const reading = useValue(HowReachableThisPhoneIs.current);
  return (
    <SettingsScaffold title={t('reach.title')}>
      {reading ? (
        <SettingsList>
          <SettingsCard>
            {rows
              .filter(({ isShown }) => isShown)
              .map(({ fact, icon, title, on, off, change, testId }) => (
                <FactRow
                  key={fact}
                  icon={icon}
                  title={t(title)}
                  state={t(reading[fact] ? on : off)}
                  tone={reading[fact] ? 'fine' : 'wrong'}
                  testId={testId}
                >
                  <Button
                    kind="text"
                    aria-label={`${t('reach.change')}: ${t(title)}`}
                    onClick={() => change().then(HowReachableThisPhoneIs.read)}
                  >
                    {t('reach.change')}
                  </Button>
                </FactRow>
              ))}
            {!inAndroidHost && <CardNote>{t('reach.inABrowser')}</CardNote>}
          </SettingsCard>
        </SettingsList>
      ) : (
        <LoadingView />
      )}
    </SettingsScaffold>
  );
}

/** A browser has no settings to open, but can be asked. What is allowed it answers at once. */
async function changeNotices(): Promise<void> {
  // The host is asked first, so in Android the request is skipped and the settings open directly.
  // In a browser, 'granted' ends it here; any other answer goes on to the line below, so a user
  // who has blocked notices still gets a way forward.
  if (!inAndroidHost && (await PlatformPermissions.request('notifications')) === 'granted') return;
  await PlatformPermissions.openSettings('notifications');
}

async function changeMicrophone(): Promise<void> {
  // Asking comes first on both platforms, and the settings open only when it gives no usable
  // microphone. Unlike for notices, Android isn't sent straight to its settings.
  if (!(await MicrophoneReadiness.ask())) await PlatformPermissions.openSettings('microphone');
}
