/*
 * Sends one invitation for the channel that is joined at the time of the call, then turns the
 * service's `refusal` into a single toast, and announces the colleague's id on the subject only
 * when nothing was refused.
 */
import { Subject } from 'rxjs';
import Lock from '~icons/material-symbols/lock-outline';
import PersonAdd from '~icons/material-symbols/person-add-outline-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChannelInvitesService } from './ChannelInvitesService.ts';

/** The id of each colleague whom the person has just asked. */
export const colleagueWasAsked = new Subject<number>();

/** Invites a colleague onto the joined channel and says how that went. True when they were asked. */
export async function askOntoTheChannel({ id, name }: { id: number; name: string }): Promise<boolean> {
  const visit = AccountVisit.current.value;
  const channelId = joinedChannelId(prefs());
  // Without a joined channel nothing is sent and no toast appears; the caller only gets false.
  if (!channelId) return false;
  const { refusal } = await new ChannelInvitesService({ visit }).invite(channelId, id);
  // The account's visit can end during the request. Then false comes back without a toast or an
  // announcement, even if the invitation went out.
  if (visit?.isOver) return false;

  const toasts = AppNotifications.instance;
  switch (refusal) {
    case 'none':
      colleagueWasAsked.next(id);
      toasts.success(`Asked ${name} to join`, { icon: PersonAdd, dedupeKey: `invite-sent-${id}` });
      break;
    case 'notAllowedThere':
      toasts.info(`${name} is not on the list for this channel. A manager has to add them first.`, {
        icon: Lock,
        dedupeKey: `invite-not-allowed-${id}`,
        waitsForThem: true,
      });
      break;
    case 'notYours':
      toasts.error('This account cannot invite people onto a channel.', { dedupeKey: 'invite-not-yours' });
      break;
    case 'failed':
      toasts.error('That invitation was not sent. Try again.', { dedupeKey: 'invite-failed' });
      break;
    // It shares its key with 'failed', since both tell of an attempt without a confirmed result,
    // whoever was asked.
    case 'unsure':
      toasts.error(t('action.unsure'), { dedupeKey: 'invite-failed' });
  }
  return refusal === 'none';
}
