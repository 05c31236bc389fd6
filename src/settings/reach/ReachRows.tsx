/*
 * Puts two rows into the "me" tab that lead to the pages on reachability and on emergency alerts.
 * The first also carries a warning, taken from the shared reading that `useEachReturn` has
 * refreshed, so it can change while the tab is shown.
 */
import MegaphoneIcon from '~icons/material-symbols/campaign-outline-rounded';
import RingIcon from '~icons/material-symbols/ring-volume-outline-rounded';
import WarningIcon from '~icons/material-symbols/warning-outline-rounded';
import { HowReachableThisPhoneIs } from '../../alerts/reachability/HowReachableThisPhoneIs.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { ZelkActionCard } from '../../ui/elements/ZelkActionCard.tsx';
import { openWhenLoaded } from '../../ui/pages/openWhenLoaded.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { useEachReturn } from './useEachReturn.ts';

/** The rows of the "me" tab about what this device lets through. */
export function ReachRows() {
  useEachReturn(HowReachableThisPhoneIs.read);
  const warning = warningOf(useValue(HowReachableThisPhoneIs.current));
  return (
    <>
      <ZelkActionCard
        title={t('reach.title')}
        icon={warning ? WarningIcon : RingIcon}
        {...(warning && { hint: warning })}
        chevron
        onTap={openReaching}
      />
      <ZelkActionCard title={t('emergency.title')} icon={MegaphoneIcon} chevron onTap={openEmergencyAlerts} />
    </>
  );
}

/**
 * Gives one warning at most, with notices before full-screen calls. No reading yet means no
 * warning, so the row doesn't raise an alarm before anything is known.
 */
function warningOf(reading: HowReachableThisPhoneIs | null): string | null {
  if (!reading) return null;
  if (!reading.notices) return t('reach.warning.notices');
  // Full-screen calls count only in the Android host; a browser gets no warning about them.
  return inAndroidHost && !reading.fullScreenCalls ? t('reach.warning.fullScreenCalls') : null;
}

/**
 * The page is imported on the tap, so its code isn't loaded along with the tab. The same holds for
 * the page below.
 */
const openReaching = () =>
  openWhenLoaded(import('./ReachingThisPhonePage.tsx'), ({ ReachingThisPhonePage }) =>
    pushPage(() => <ReachingThisPhonePage />),
  );

const openEmergencyAlerts = () =>
  openWhenLoaded(import('./EmergencyAlertsOnThisPhonePage.tsx'), ({ EmergencyAlertsOnThisPhonePage }) =>
    pushPage(() => <EmergencyAlertsOnThisPhonePage />),
  );
