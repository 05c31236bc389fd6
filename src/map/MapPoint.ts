import { readObject } from '../host/readers.ts';
import { personName } from '../messages/fields.ts';
import { readPlace } from '../network/readPlace.ts';
import type { GeoPoint } from '../places/GeoPoint.ts';

/** One person on the map. */
export interface MapPoint {
  /** Below 0 for a vehicle without one. */
  readonly userId: number;
  readonly name: string;
  readonly lat: number;
  readonly lng: number;
  readonly mine: boolean;
  readonly hasAvatar: boolean;
  /** False: only the position may be shown, and nothing of what they do. */
  readonly statusVisible: boolean;
  readonly online: boolean;
  /** They talk on a channel. */
  readonly ptt: boolean;
  readonly sos: boolean;
  readonly inCall: boolean;
  readonly callKind: string | null;
  readonly place: string;
  /** How old the position is, in the server's words. Without an answer for a while, since when that is known. */
  readonly ago: string | null;
}

export const MapPoint = {
  /** Null for one that can't be put on a map. */
  fromJson(value: unknown): MapPoint | null {
    const json = readObject(value);
    if (!json) return null;
    const userId = json.user_id ?? 0;
    const place = readPlace(json.lat ?? 0, json.lng ?? 0);
    if (typeof userId !== 'number' || !place) return null;
    return {
      userId: Math.trunc(userId),
      name: personName(json.name, userId),
      lat: place.latitude,
      lng: place.longitude,
      mine: json.mine === true,
      hasAvatar: json.has_avatar === true,
      statusVisible: json.status_visible !== false,
      online: json.online === true,
      ptt: json.ptt === true,
      sos: json.sos === true,
      inCall: json.in_call === true,
      callKind: String(json.call_kind ?? '') || null,
      place: String(json.place ?? ''),
      ago: String(json.ago ?? '') || null,
    };
  },

  groupCall: ({ inCall, callKind }: MapPoint): boolean => inCall && callKind === 'group',

  needsHelp: ({ statusVisible, sos }: MapPoint): boolean => statusVisible && sos,

  spot: ({ lat, lng }: MapPoint): GeoPoint => ({ latitude: lat, longitude: lng }),

  subtitle: (point: MapPoint): string =>
    [statusInWords(point), point.ago, point.place].filter(Boolean).join(' · '),
};

function statusInWords({ statusVisible, sos, inCall, ptt, online, ago }: MapPoint): string {
  if (!statusVisible) return 'Location shared';
  if (sos) return 'SOS';
  if (inCall) return 'In a call';
  if (ptt) return 'On air';
  if (online) return 'Online';
  return ago ? '' : 'Offline';
}
