import SosIcon from '~icons/material-symbols/sos-rounded';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import { activeChannel } from '../../channel/activeChannel.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { sosDecision } from '../../channel/session/sosDecision.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { askForHelp } from '../../conversation/help/askForHelp.tsx';
import { getIt } from '../../services.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { TuningState } from '../ChannelTuning.ts';

/** For every button, key and gesture that calls for help: begins the countdown, or else turns to the branch chat. */
export async function openSOS(): Promise<void> {
  const { ownSos, channelLink } = getIt.get(SocketBloc);
  if (OwnSos.isOn(ownSos.value)) return Pages.goTo('/sos_speak');
  if (TuningState.isJoined({ link: channelLink.value }) && activeChannel(prefs())) {
    const refusal = whyNot(prefs());
    if (refusal === null) return Pages.goTo('/sos');
    AppNotifications.instance.warning(refusal, { icon: SosIcon, dedupeKey: 'sos-refused', whenLocked: true });
  }
  await askForHelp({ scope: 'branch' });
}

function whyNot(store: SharedPrefsStorageService): string | null {
  const decision = CustomerFeaturePolicySnapshot.fromPrefs(store).decision('sos');
  if (!decision.allowed) return whyAFeatureIsRefused('sos', decision);
  return sosDecision(store).allowed ? null : t('ptt.refused.sosOnChannel');
}
