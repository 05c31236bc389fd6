import { readInt, readText } from '../../host/readers.ts';
import { type JsonObject, optionalInt, textForm, unreadable } from '../../network/contractReaders.ts';
import type {
  CustomerChannelListResponseModel,
  CustomerChannelPermissionModel,
} from '../contract/CustomerChannelListResponseModel.ts';

/** A talk channel, and what the signed-in person may do on it. */
export interface ChannelEntity extends CustomerChannelPermissionModel {
  readonly id: number;
  readonly name: string;
  /** The server's own id; nobody can join without it. */
  readonly serverChannelId: string | null;
  readonly policyRevision: number | null;
}

export const ChannelEntity = {
  /** A row of the local database. */
  fromRow(row: JsonObject): ChannelEntity {
    return {
      id: readInt(row.id) ?? unreadable('A stored channel has no id.'),
      name: readText(row.name) ?? unreadable('A stored channel has no name.'),
      serverChannelId: readText(row.remote_channel_id)?.trim() || null,
      policyRevision: optionalInt(row, 'policy_revision'),
      canListen: flag(row.can_listen),
      canSpeak: flag(row.can_speak),
      canSendSos: flag(row.can_send_sos),
      canViewMap: flag(row.can_view_map),
      canWhisper: flag(row.can_whisper),
      recordingAllowed: flag(row.recording_allowed),
    };
  },

  /** Straight from the server, numbered in its order. */
  fromAnswer: ({ channels, policyRevision }: CustomerChannelListResponseModel): ChannelEntity[] =>
    channels.map(({ channelId, name, permissions }, index) => ({
      id: index + 1,
      name,
      serverChannelId: channelId,
      policyRevision,
      ...permissions,
    })),

  canJoinForPtt: (channel: ChannelEntity): boolean => ChannelEntity.pttChannelId(channel) !== null,

  /** What to join by; null where the person may not. */
  pttChannelId: ({ serverChannelId, canListen }: ChannelEntity): string | null =>
    canListen ? serverChannelId?.trim() || null : null,

  canTransmitForPtt: (channel: ChannelEntity): boolean =>
    ChannelEntity.canJoinForPtt(channel) && channel.canSpeak,
};

function flag(value: unknown): boolean {
  if (typeof value === 'number') return value !== 0;
  return ['true', '1'].includes(textForm(value).trim().toLowerCase());
}
