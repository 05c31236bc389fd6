/*
 * Shows whether an emergency alert would sound on this device and, in the Android host, the
 * settings that decide it. One reading of Do Not Disturb feeds the whole page: it is turned into a
 * single state for the status line, and the Android card shows its parts. Until the first reading
 * is there, a loading view stands in its place. The card's buttons open the system settings and
 * then read again, so the status line and the card change together.
 */
import { useCallback, useState } from 'react';
import MegaphoneIcon from '~icons/material-symbols/campaign-outline-rounded';
import QuietIcon from '~icons/material-symbols/do-not-disturb-on-outline-rounded';
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import TuneIcon from '~icons/material-symbols/tune-rounded';
import WarningIcon from '~icons/material-symbols/warning-outline-rounded';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { DoNotDisturb } from '../../notifications/DoNotDisturb.ts';
import type { DoNotDisturbView } from '../../notifications/DoNotDisturbView.ts';
import {
  EmergencyAlertExplainer,
  type EmergencyAlertsHere,
} from '../../notifications/EmergencyAlertExplainer.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { LoadingView } from '../../ui/elements/LoadingView.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { FactRow } from './FactRow.tsx';
import styles from './reach.module.css';
import { useEachReturn } from './useEachReturn.ts';

/** Whether an emergency alert would sound here. It changes nothing itself. */
export function EmergencyAlertsOnThisPhonePage() {
  const [view, setView] = useState<DoNotDisturbView | null>(null);
  // `useCallback` keeps this the same function across renders, so passing it to the hook and the
  // card doesn't look like a change each time. The state setter it uses is stable too, hence the
  // empty list.
  const readAgain = useCallback(() => DoNotDisturb.read().then(setView), []);
  useEachReturn(readAgain);
  return (
    <SettingsScaffold title={t('emergency.title')}>
      {view ? (
        <SettingsList>
          <SettingsCard>
            <p>{t('emergency.what')}</p>
            <Standing state={EmergencyAlertExplainer.stateFor(inAndroidHost ? 'android' : 'browser', view)} />
          </SettingsCard>
          {inAndroidHost && <DoNotDisturbCard view={view} readAgain={readAgain} />}
        </SettingsList>
      ) : (
        <LoadingView />
      )}
    </SettingsScaffold>
  );
}

/**
 * Links each state to its text. The three states that work only while the app or tab is open share
 * one text. `as const` keeps the keys of the texts as literal types, so `t` can check them, and a
 * state without an entry here would fail the type check in `Standing`.
 */
const standings = {
  soundsNow: 'emergency.state.soundsNow',
  throughDoNotDisturb: 'emergency.state.throughDnd',
  heldByDoNotDisturb: 'emergency.state.heldByDnd',
  notificationsOff: 'emergency.state.notificationsOff',
  phoneDoesNotSay: 'emergency.state.unknown',
  browserInTheTabOnly: 'emergency.state.whileOpen',
  iphoneInTheAppOnly: 'emergency.state.whileOpen',
  computerInTheAppOnly: 'emergency.state.whileOpen',
} as const;

function Standing({ state }: { state: EmergencyAlertsHere }) {
  // Only these two states get the warning icon and colour mark. An unknown state and the ones that
  // depend on an open app are shown as plain information.
  const warns = state === 'heldByDoNotDisturb' || state === 'notificationsOff';
  const Icon = warns ? WarningIcon : InfoIcon;
  return (
    <p
      className={styles.standing}
      role="status"
      data-warns={warns || undefined}
      data-testid={`emergency-state-${state}`}
    >
      <Icon aria-hidden="true" />
      {t(standings[state])}
    </p>
  );
}

/**
 * Shown only in the Android host. Each button hands over to `readAgain`, which replaces the view
 * in the page above; this card keeps no state of its own.
 */
function DoNotDisturbCard({ view, readAgain }: { view: DoNotDisturbView; readAgain: () => void }) {
  const { filter, channelBypassesDnd: bypasses } = view;
  // Every filter other than 'unknown' and 'off' is shown simply as 'on', as the texts don't tell
  // the kinds of filter apart.
  const quiet = filter === 'unknown' || filter === 'off' ? filter : 'on';
  // This alone would treat null like false. The row below therefore asks for null first: null
  // gives 'unknown', false 'notAllowed' and true 'allowed'.
  const allowed = bypasses ? 'allowed' : 'notAllowed';
  return (
    <SettingsCard>
      <FactRow
        icon={QuietIcon}
        title={t('emergency.dnd.title')}
        state={t(`emergency.dnd.${quiet}`)}
        tone="plain"
        testId="emergency-dnd"
      />
      <FactRow
        icon={MegaphoneIcon}
        title={t('emergency.bypass.title')}
        state={t(`emergency.bypass.${bypasses === null ? 'unknown' : allowed}`)}
        tone={bypasses ? 'fine' : 'plain'}
        testId="emergency-bypass"
      />
      <CardNote>{t('emergency.howTo')}</CardNote>
      <Button
        icon={<TuneIcon />}
        data-testid="emergency-open-channel"
        onClick={() => DoNotDisturb.openTheChannel().then(readAgain)}
      >
        {t('emergency.openChannel')}
      </Button>
      <Button
        kind="outlined"
        icon={<QuietIcon />}
        data-testid="emergency-open-dnd"
        onClick={() => DoNotDisturb.openDoNotDisturbSettings().then(readAgain)}
      >
        {t('emergency.openDnd')}
      </Button>
      <Button kind="text" data-testid="emergency-check-again" onClick={readAgain}>
        {t('emergency.checkAgain')}
      </Button>
    </SettingsCard>
  );
}
