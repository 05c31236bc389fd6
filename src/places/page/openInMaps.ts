import { locationMapUrl } from '../../messages/ChatLocationMessage.ts';
import { openTheLink } from '../../ui/openTheLink.ts';
import type { GeoPoint } from '../GeoPoint.ts';

/** Hands a place to the phone's map app, or else to the public map on the web. */
export function openInMaps(place: GeoPoint): void {
  const both = [place.latitude, place.longitude]
    .map((degrees) => (Number.isInteger(degrees) ? degrees.toFixed(1) : degrees))
    .join(',');
  void openTheLink(`geo:${both}?q=${both}`, () => void openTheLink(locationMapUrl(place)));
}
