import { readList, readObject } from '../host/readers.ts';
import { MapPoint } from './MapPoint.ts';

export const mapScopes = ['channel', 'team', 'branch'] as const;
export type MapScope = (typeof mapScopes)[number];

/** For each scope: whether the account may see it, and who is in it. */
export type MapPositions = Readonly<
  Record<`${MapScope}Allowed`, boolean> & Record<MapScope, readonly MapPoint[]>
>;

const empty: MapPositions = {
  channelAllowed: false,
  teamAllowed: false,
  branchAllowed: false,
  channel: [],
  team: [],
  branch: [],
};

export const MapPositions = {
  empty,

  /** Null when it can't be read. A malformed point takes nobody else with it. */
  fromJson(value: unknown): MapPositions | null {
    const data = readObject(value);
    const scopes = readObject(data?.scopes ?? {});
    if (!data || !scopes || !mapScopes.every((scope) => Array.isArray(data[scope] ?? []))) return null;
    const points = (scope: MapScope) =>
      withIds(readList(data[scope]).flatMap((one) => MapPoint.fromJson(one) ?? []));
    return {
      channelAllowed: scopes.channel === true,
      teamAllowed: scopes.team === true,
      branchAllowed: scopes.branch === true,
      channel: points('channel'),
      team: points('team'),
      branch: points('branch'),
    };
  },

  /** The same people, standing where they were at that time. */
  knownSince(ago: string, positions: MapPositions): MapPositions {
    const { channel, team, branch } = positions;
    const dated = (people: readonly MapPoint[]) => people.map((one) => ({ ...one, ago }));
    return { ...positions, channel: dated(channel), team: dated(team), branch: dated(branch) };
  },

  /** From the narrowest to the widest. */
  allowedScopes: (positions: MapPositions): MapScope[] =>
    mapScopes.filter((scope) => positions[`${scope}Allowed`]),
};

/** A vehicle may have no id, and its pin needs one. Only they are counted, so that it stays the same when a person leaves. */
function withIds(points: readonly MapPoint[]): MapPoint[] {
  const without = points.filter(({ userId }) => userId <= 0);
  return points.map((one) => (one.userId > 0 ? one : { ...one, userId: -1 - without.indexOf(one) }));
}
