/*
 * Carries a channel invitation from its making to its end: invite adds a pending one, and settle
 * moves it once to a final status. All of it works on the one list that the organisation holds,
 * where settled invitations stay. No timer runs here; a pending one turns expired when
 * invitationsNow next reads the list, so callers go through that function. Making and settling
 * both send the current state to the people concerned, and settling also takes back the wake news
 * that the invitee got.
 */
import { channelsOf } from '../channels/channels.ts';
import { colleaguesOf } from '../chat/Conversation.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import type { WakeNews } from '../wake/records.ts';
import { takeBack, wake } from '../wake/wakeEvents.ts';
import type { Invitation } from './records.ts';

/** Asking the same person again takes the place of the earlier invitation. */
export function invite(
  server: PracticeServer,
  inviter: Person,
  inviteeId: unknown,
  channelId: string,
): Invitation {
  const { organisation } = server;
  const isTheirs = (person: Person) => channelsOf(organisation, person).some(({ id }) => id === channelId);
  // Only an explicit false forbids it; a permission that is not set lets the inviter through.
  if (inviter.permissions.channel_join === false) throw new Refusal('customer_channel_join_off');
  if (!isTheirs(inviter)) throw new Refusal('customer_channel_not_yours');
  // The id arrives unchecked and is compared strictly, so the text "7" does not find the person
  // whose id is the number 7.
  const invitee = colleaguesOf(organisation, inviter).find(({ id }) => id === inviteeId);
  if (!invitee || invitee === inviter) throw new Refusal('not_found');
  if (!isTheirs(invitee)) throw new Refusal('customer_invite_not_allowed_there');

  // The channel is not compared, so asking the same person onto another channel cancels the
  // earlier invitation too. Reading through invitationsNow first lets one whose time is up end as
  // expired instead of cancelled.
  for (const earlier of invitationsNow(server)) {
    if (earlier.inviterId === inviter.id && earlier.inviteeId === invitee.id)
      settle(server, earlier, 'cancelled');
  }
  // The id is the length of the list plus one, which stays unique only as long as nothing is
  // removed from the list.
  const invitation: Invitation = {
    id: organisation.invitations.length + 1,
    channelId,
    inviterId: inviter.id,
    inviteeId: invitee.id,
    status: 'pending',
    declineReason: '',
    endsAt: new Date(Date.now() + organisation.invitationSeconds * 1000),
  };
  organisation.invitations.push(invitation);
  tellOf(server, invitation);
  wakeTheInvitee(server, invitation);
  return invitation;
}

/** One that is settled already stays as it is. */
export function settle(
  server: PracticeServer,
  invitation: Invitation,
  status: Invitation['status'],
  declineReason = '',
): void {
  // The first end stands: an answer that comes after the expiry changes nothing and tells nobody.
  if (invitation.status !== 'pending') return;
  // Changes the object in the list itself, and does so before tellOf, whose message is built from
  // the new status.
  Object.assign(invitation, { status, declineReason });
  takeBack(server.organisation, `invitation:${invitation.id}`);
  tellOf(server, invitation);
}

/** All of them, after those whose time is up have expired. */
export function invitationsNow(server: PracticeServer): Invitation[] {
  const { invitations } = server.organisation;
  for (const one of invitations) if (one.endsAt.getTime() <= Date.now()) settle(server, one, 'expired');
  return invitations;
}

/**
 * With 59.2 seconds left expires_in is 60, and once the time is up it stays at 0.
 */
export function invitationAnswer({ people, channels }: Organisation, invitation: Invitation) {
  const { id, channelId, inviterId, inviteeId, status, declineReason, endsAt } = invitation;
  const nameOf = (personId: number) => people.find((one) => one.id === personId)?.name;
  return {
    invitation_id: id,
    channel_id: channelId,
    channel_name: channels.find((one) => one.id === channelId)?.name,
    status,
    inviter_id: inviterId,
    inviter_name: nameOf(inviterId),
    invitee_id: inviteeId,
    invitee_name: nameOf(inviteeId),
    expires_in: Math.max(0, Math.ceil((endsAt.getTime() - Date.now()) / 1000)),
    decline_reason: declineReason,
  };
}

/** The two whom it concerns, and those on the channel. */
function tellOf({ organisation, signaling }: PracticeServer, invitation: Invitation): void {
  const { inviterId, inviteeId, channelId } = invitation;
  const data = invitationAnswer(organisation, invitation);
  const onTheChannel = [...signaling.members].filter(({ room }) => room?.id === channelId);
  // The set tells somebody once even if they are both a party to the invitation and on the
  // channel.
  for (const id of new Set([inviterId, inviteeId, ...onTheChannel.map(({ person }) => person.id)]))
    signaling.tell({ id }, { name: 'live:channel-invite', channelId, data });
}

function wakeTheInvitee(server: PracticeServer, invitation: Invitation): void {
  const { id, channelId, inviterId, inviteeId, endsAt } = invitation;
  const { channel_name: channel, inviter_name: name } = invitationAnswer(server.organisation, invitation);
  const news: WakeNews = {
    kind: 'invite',
    title: `Join ${channel}`,
    body: `${name} asks you onto the channel.`,
    say: { key: 'invite', channel, name },
    channel_id: channelId,
    actor_user_id: inviterId,
    expires_at: endsAt.toISOString(),
    data: { invitation_id: id },
  };
  // The key has to be the one that settle hands to takeBack.
  wake(server, { id: inviteeId }, news, `invitation:${id}`);
}
