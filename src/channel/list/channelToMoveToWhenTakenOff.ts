import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';

/**
 * Somebody was taken off a channel, and there is another one by its name: the organisation has made it anew. Null when
 * they are still on their channel, or have none to go to.
 */
export function channelToMoveToWhenTakenOff(
  channels: readonly ChannelEntity[],
  selectedName: string,
  roomTakenAway: string,
): ChannelEntity | null {
  const [name, room] = [selectedName.trim(), roomTakenAway.trim()];
  const open = channels.filter(ChannelEntity.canJoinForPtt);
  if (!name || !room || open.some((channel) => ChannelEntity.pttChannelId(channel) === room)) return null;
  return open.find((channel) => channel.name.trim() === name) ?? null;
}
