import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';

/**
 * For somebody whose channel is gone: the one of its name, since the organisation has made it anew, or else one on which
 * they can be heard. Null where none is open to them.
 */
export function channelToMoveToWhenTakenOff(
  channels: readonly ChannelEntity[],
  nameOfTheLost: string,
): ChannelEntity | null {
  const open = channels.filter(ChannelEntity.canJoinForPtt);
  return (
    open.find((channel) => channel.name.trim() === nameOfTheLost.trim()) ??
    open.find((channel) => channel.canSpeak) ??
    open[0] ??
    null
  );
}
