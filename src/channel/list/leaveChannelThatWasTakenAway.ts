import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { currentOrNextChannel } from '../currentOrNextChannel.ts';
import { type LostChannel, lostChannel } from './lostChannel.ts';
import { sayWhereTheyGo } from './sayWhereTheyGo.ts';

/** The organisation has taken the person off the channel: ends whatever was on there, and tells them. */
export function leaveChannelThatWasTakenAway(
  store: SharedPrefsStorageService,
  leave: () => void,
  { to, why }: { to: LostChannel['to']; why: string } = { to: 'theManager', why: t('ptt.takenOffChannel') },
): void {
  const id = currentOrNextChannel(store);
  if (!id) return;
  // Where they were moved from one lost channel to the next, they want the first.
  const lost = lostChannel().value ?? { id, name: store.getStringValue('active_channel_name')?.trim() || id };
  leave();
  lostChannel().next({ ...lost, to });
  sayWhereTheyGo(why);
}
