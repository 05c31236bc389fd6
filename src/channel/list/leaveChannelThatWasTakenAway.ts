import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { currentOrNextChannel } from '../currentOrNextChannel.ts';
import { sayWhereTheyGo } from './sayWhereTheyGo.ts';

/** The organisation has taken the person off the channel: ends whatever was on there, and tells them. */
export function leaveChannelThatWasTakenAway(
  store: SharedPrefsStorageService,
  leave: (how: { isTheirWish: boolean }) => void,
  why: string = t('ptt.takenOffChannel'),
): void {
  if (!currentOrNextChannel(store)) return;
  leave({ isTheirWish: false });
  sayWhereTheyGo(why);
}
