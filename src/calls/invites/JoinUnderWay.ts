import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { readText } from '../../host/readers.ts';
import type { InvitePress } from './InvitePress.ts';

/** The "yes" to an invitation, stored until they are on the way to its channel: the phone may kill the page meanwhile. */
export const JoinUnderWay = {
  begins(visit: AccountVisit, { invitationId, channelId }: Omit<InvitePress, 'action'>): void {
    // It takes the place of an earlier "yes".
    JoinUnderWay.isSettled(visit);
    void Unfinished.of(visit).keep('unfinished_join', String(invitationId), { channelId });
  },

  isOn: (visit: AccountVisit): boolean => Unfinished.of(visit).all('unfinished_join').length > 0,

  /** They are on the way to the channel, have read why not, or have chosen otherwise: no later page joins for them. */
  isSettled(visit: AccountVisit | null): void {
    if (!visit) return;
    const unfinished = Unfinished.of(visit);
    for (const { id } of unfinished.all('unfinished_join')) void unfinished.drop('unfinished_join', id);
  },

  /** The latest "yes" that was under way when an earlier page was killed. */
  cutOff(visit: AccountVisit): InvitePress | null {
    const left = Unfinished.of(visit).take('unfinished_join').filter(Unfinished.stillHolds);
    const latest = left.sort((one, other) => other.pressedAt - one.pressedAt)[0];
    if (!latest) return null;
    const channelId = readText(latest.what.channelId) ?? '';
    return { action: 'invite-join', invitationId: Number(latest.id), channelId };
  },
};
