import { buildSettings } from '../network/buildSettings.ts';
import { markedLines } from './markedLines.ts';

const marker = 'CORVANE-LOCATION';

/** A place as the text of a message, in degrees. */
export interface ChatLocationMessage {
  readonly latitude: number;
  readonly longitude: number;
}

/** Only the first line counts: the others are for people whose client does not know the marker. */
export function parseLocationMessage(text: string): ChatLocationMessage | null {
  const [latitude = Number.NaN, longitude = Number.NaN] = markedLines(text, marker)?.words.map(decimal) ?? [];
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? { latitude, longitude } : null;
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

function decimal(word: string): number {
  return /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(word) ? Number(word) : Number.NaN;
}
