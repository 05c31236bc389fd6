/*
 * Reads an untyped report of the phone's player into a typed state, or refuses it as a whole.
 * Missing values get defaults, while a value of the wrong type where a number belongs makes the
 * report null.
 */
import { readList, readObject, readText } from '../../../host/readers.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';

/** What the phone's player reports. */
export interface PhoneVoiceState {
  readonly queue: readonly VoiceTrack[];
  /** Below 0 when it has stopped. */
  readonly index: number;
  readonly positionMs: number;
  readonly durationMs: number;
  readonly playing: boolean;
  readonly loading: boolean;
  readonly speed: number;
}

/** Null for what is no state. One with a damaged index must not pass for a player that has stopped. */
export function readPhoneVoiceState(value: unknown): PhoneVoiceState | null {
  const json = readObject(value);
  if (!json || !Array.isArray(json.queue ?? [])) return null;
  // An entry that is no object is left out and does not spoil the report.
  const tracks = readList(json.queue)
    .map(readObject)
    .filter((track) => track !== null);
  // Missing numbers pass as 0 here. The text '0' does not, though Number would have read it.
  const numbers = [json.index, json.positionMs, json.durationMs, json.speed].concat(
    tracks.flatMap(({ id, senderId, durationMs, at }) => [id, senderId, durationMs, at]),
  );
  if (numbers.some((one) => typeof (one ?? 0) !== 'number')) return null;
  return {
    queue: tracks.map(readTrack),
    index: whole(json.index ?? -1),
    positionMs: whole(json.positionMs),
    durationMs: whole(json.durationMs),
    playing: json.playing === true,
    loading: json.loading === true,
    speed: Number(json.speed ?? 1),
  };
}

function readTrack(json: Record<string, unknown>): VoiceTrack {
  // 0 stands for a note without a time, as it does when the queue is described for the phone.
  const at = whole(json.at);
  return {
    id: whole(json.id),
    url: readText(json.url) ?? '',
    title: readText(json.title) ?? '',
    senderId: whole(json.senderId),
    avatar: readText(json.avatar),
    durationMs: whole(json.durationMs),
    mine: json.mine === true,
    at: at === 0 ? null : new Date(at),
  };
}

/**
 * Cuts off fractions, so 12.7 becomes 12; missing values become 0.
 */
const whole = (value: unknown) => Math.trunc(Number(value ?? 0));
