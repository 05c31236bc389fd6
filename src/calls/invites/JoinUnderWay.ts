import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { readText } from '../../host/readers.ts';
import type { InvitePress } from './InvitePress.ts';

/** Kept from the "yes" to an invitation until they are on their way to its channel: the phone may kill the page meanwhile. */
export const JoinUnderWay = {
  begins(visit: AccountVisit, { invitationId, channelId }: Omit<InvitePress, 'action'>): void {
    // Whatever they had pressed before is overtaken.
    JoinUnderWay.isSettled(visit);
    void Unfinished.of(visit).keep('unfinished_join', String(invitationId), { channelId });
  },

  isOn: (visit: AccountVisit): boolean => Unfinished.of(visit).all('unfinished_join').length > 0,

  /** They are, or they have been told why not. */
  isSettled(visit: AccountVisit | null): void {
    if (!visit) return;
    const unfinished = Unfinished.of(visit);
    for (const { id } of unfinished.all('unfinished_join')) void unfinished.drop('unfinished_join', id);
  },

  /** The one that an earlier page was killed over. */
  cutOff(visit: AccountVisit): InvitePress | null {
    const left = Unfinished.of(visit).take('unfinished_join').filter(Unfinished.stillHolds);
    const latest = left.sort((one, other) => other.pressedAt - one.pressedAt)[0];
    if (!latest) return null;
    const channelId = readText(latest.what.channelId) ?? '';
    return { action: 'invite-join', invitationId: Number(latest.id), channelId };
  },
};
