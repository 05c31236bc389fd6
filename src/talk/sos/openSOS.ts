import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import { sosDecision } from '../../channel/session/sosDecision.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import { getIt } from '../../services.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** For every button, key and gesture that calls for help: begins the countdown, or says why there is none. */
export async function openSOS(): Promise<void> {
  if (OwnSos.isOn(getIt.get('SocketBloc').ownSos.value)) return Pages.goTo('/sos_speak');
  const refusal = whyNot(prefs());
  if (refusal === null) return Pages.goTo('/sos');
  notBuiltYet('asking for help');
  AppNotifications.instance.warning(refusal, { title: t('sos.nothingSent'), dedupeKey: 'sos-refused' });
}

function whyNot(store: SharedPrefsStorageService): string | null {
  if (!store.getStringValue('room_name')?.trim()) return t('sos.joinFirst');
  const decision = CustomerFeaturePolicySnapshot.fromPrefs(store).decision('sos');
  if (!decision.allowed) return whyAFeatureIsRefused('sos', decision);
  return sosDecision(store).allowed ? null : t('ptt.refused.sosOnChannel');
}
