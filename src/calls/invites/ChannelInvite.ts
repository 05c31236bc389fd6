import { intAt, personName } from '../../messages/fields.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';
import type { Who } from '../interruptions/TurnedDown.ts';

/** Somebody on a channel asks a colleague to come onto it. */
export interface ChannelInvite {
  readonly invitationId: number;
  readonly channelId: string;
  readonly channelName: string;
  /** `pending`, `accepted`, `declined`, `expired` or `cancelled`. */
  readonly status: string;
  readonly inviterId: number;
  readonly inviterName: string;
  readonly inviteeName: string;
  /** In seconds. */
  readonly expiresIn: number;
  readonly declineReason: string;
}

export const ChannelInvite = {
  /** Null without an id. Fails where a number is something else. */
  fromJson(json: JsonObject | null): ChannelInvite | null {
    const invitationId = (json && intAt(json, 'invitation_id')) ?? 0;
    if (!json || invitationId < 1) return null;
    const inviterId = intAt(json, 'inviter_id') ?? 0;
    return {
      invitationId,
      channelId: textForm(json.channel_id),
      channelName: textForm(json.channel_name),
      status: textForm(json.status),
      inviterId,
      inviterName: personName(json.inviter_name ?? 'A colleague', inviterId),
      inviteeName: personName(json.invitee_name ?? 'They', intAt(json, 'invitee_id')),
      expiresIn: intAt(json, 'expires_in') ?? 0,
      declineReason: textForm(json.decline_reason),
    };
  },

  whoAsks: ({ inviterId, inviterName }: ChannelInvite): Who => inviterId || inviterName,

  /** What the one who asked reads once it is settled. */
  outcomeLine({ status, inviteeName, declineReason }: ChannelInvite): string | null {
    const reason = declineReason.trim();
    switch (status) {
      case 'accepted':
        return `${inviteeName} joined the channel`;
      case 'declined':
        return reason ? `${inviteeName} said no: ${reason}` : `${inviteeName} said no to the invitation`;
      case 'expired':
        return `${inviteeName} didn't answer. You can ask again.`;
      default:
        return null;
    }
  },
};
