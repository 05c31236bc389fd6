import { openInAnotherApp } from '../../host/channels/appLinksChannel.ts';
import { locationMapUrl } from '../../messages/ChatLocationMessage.ts';
import type { GeoPoint } from '../GeoPoint.ts';

/** Hands a place to the phone's map app, or else to the public map on the web. */
export async function openInMaps(place: GeoPoint): Promise<void> {
  const both = [place.latitude, place.longitude]
    .map((degrees) => (Number.isInteger(degrees) ? degrees.toFixed(1) : degrees))
    .join(',');
  if (await openInAnotherApp(`geo:${both}?q=${both}`)) return;
  window.open(locationMapUrl(place), '_blank', 'noopener,noreferrer');
}
