import type { CustomerChannelModel } from '../contract/CustomerChannelListResponseModel.ts';
import type { ChannelEntity } from './ChannelEntity.ts';

/** Where a channel stands in the person's list, or stood while it was there. */
export type ChannelPlace = Pick<ChannelEntity, 'serverChannelId' | 'name'>;

/**
 * The server's channels in the order that the person knows, new ones last. As in the database, a channel that was made
 * anew under the name of one that is gone stands in its place. Else that place is kept: it may come back.
 */
export function inTheKnownOrder(
  channels: readonly CustomerChannelModel[],
  known: readonly ChannelPlace[],
): { channels: CustomerChannelModel[]; places: ChannelPlace[] } {
  const byId = new Map(channels.map((channel) => [channel.channelId, channel]));
  const places = new Map<string, number>();
  const placesOfGone = new Map<string, number>();
  for (const [place, { serverChannelId: id, name }] of known.entries()) {
    if (id !== null && byId.has(id)) places.set(id, place);
    else placesOfGone.set(name, place);
  }
  const inPlace = new Array<CustomerChannelModel | undefined>(known.length).fill(undefined);
  const added: CustomerChannelModel[] = [];
  for (const channel of byId.values()) {
    const place = places.get(channel.channelId) ?? placesOfGone.get(channel.name);
    if (place === undefined || inPlace[place]) added.push(channel);
    else inPlace[place] = channel;
  }
  const placeOf = ({ channelId, name }: CustomerChannelModel) => ({ serverChannelId: channelId, name });
  return {
    channels: [...inPlace.filter((channel) => channel !== undefined), ...added],
    places: [
      ...known.map((gone, place) => (inPlace[place] ? placeOf(inPlace[place]) : gone)),
      ...added.map(placeOf),
    ],
  };
}
