import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';

/** Nobody will report them any more, and colleagues would look for somebody who seems to stand still. */
export async function endTheLivePlaces(): Promise<void> {
  const keeper = LivePlaceKeeper.of(AccountVisit.current.value);
  if (!keeper.isSharing) return;
  const { kind } = await keeper.end();
  const toast = { outlastsTheAccount: true, waitsForThem: false };
  if (kind === 'ok') AppNotifications.instance.info(t('chat.livePlacesEnded'), toast);
  // Also when the account has gone before there was an answer.
  else AppNotifications.instance.warning(t('chat.livePlacesMayGoOn'), toast);
}
