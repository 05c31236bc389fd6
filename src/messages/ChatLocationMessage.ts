import { buildSettings } from '../network/buildSettings.ts';
import { readPlace, readReal } from '../network/readPlace.ts';
import { markedLines } from './markedLines.ts';

const marker = 'CORVANE-LOCATION';

/** A place as the text of a message, in degrees. */
export interface ChatLocationMessage {
  readonly latitude: number;
  readonly longitude: number;
}

/** Only the first line counts: the others are for people whose client does not know the marker. */
export function parseLocationMessage(text: string): ChatLocationMessage | null {
  const [latitude, longitude] = markedLines(text, marker)?.words ?? [];
  return readPlace(readReal(latitude), readReal(longitude));
}

/** @keptOnPurpose */
export function looksLikeLocation(text: string): boolean {
  return parseLocationMessage(text) !== null;
}

export function locationWire(place: ChatLocationMessage): string {
  const both = written(place);
  return `${marker} ${both.join(' ')}\nMy location: ${both.join(', ')}\n${locationMapUrl(place)}`;
}

export function locationMapUrl(place: ChatLocationMessage): string {
  const [latitude, longitude] = written(place);
  return `${buildSettings.mapPageUrl}?mlat=${latitude}&mlon=${longitude}#map=17/${latitude}/${longitude}`;
}

/** The short form, for lists of conversations. */
export function locationSummary(place: ChatLocationMessage): string {
  return `Location · ${written(place).join(', ')}`;
}

function written({ latitude, longitude }: ChatLocationMessage): [string, string] {
  return [latitude.toFixed(5), longitude.toFixed(5)];
}
