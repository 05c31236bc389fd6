import { ago } from '../../host/ago.ts';
import { readInt, readJson, readObject } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ringsAtMost } from '../../ui/sounds/ringsAtMost.ts';
import { CallState } from '../records/CallState.ts';

// A ring is written down so that the phone's unseen page and the next run of the app can see it.
export const ringKey = 'call_ringing_now';
const callIdKey = 'call_watch_last_ring';
const freshFor = 60_000;
/** Since when which group's call rings here. */
const groupKey = 'call_of_a_group_rings';
const declinedKey = 'call_declined_here';
/** Another server may give the same id one day. */
const staysDeclinedFor = 600_000;

export async function writeTheRingDown(store: SharedPrefsStorageService, call: CallState): Promise<void> {
  await write(store, call.callId, JSON.stringify({ at: Date.now(), call: CallState.toJson(call) }));
}

export async function strikeTheRingOut(store: SharedPrefsStorageService): Promise<void> {
  if (lastRingId(store) || store.getStringValue(ringKey)) await write(store, '', '');
}

/** The call that was written down within the last minute. */
export function ringingRightNow(store: SharedPrefsStorageService): CallState | null {
  const ring = readObject(readJson(store.getStringValue(ringKey)));
  return ago(readInt(ring?.at) ?? 0) <= freshFor ? CallState.fromJson(ring?.call) : null;
}

export const hasARingOutlivedItsCall = (store: SharedPrefsStorageService): boolean =>
  Boolean(store.getStringValue(ringKey)?.trim()) && !ringingRightNow(store);

/** Of a ring that has not been taken down, however old. Empty when there is none. */
export const lastRingId = (store: SharedPrefsStorageService): string =>
  store.getStringValue(callIdKey)?.trim() || (ringingRightNow(store)?.callId ?? '');

/**
 * Whether this device is to ring for a call that the server names. Some servers leave whoever doesn't answer a group's
 * call at "ringing" for as long as the others talk.
 */
export function ringsHere(store: SharedPrefsStorageService, call: CallState): boolean {
  if (!CallState.ringsForMe(call, store)) return false;
  if (!call.isGroup) return true;
  const group = readObject(readJson(store.getStringValue(groupKey)));
  const isKnown = group?.callId === call.callId;
  if (!isKnown) void store.setStringValue(groupKey, JSON.stringify({ at: Date.now(), callId: call.callId }));
  return !isKnown || CallState.isRinging(call) || ago(readInt(group.at) ?? 0) <= ringsAtMost;
}

/** Until the server has heard of it, it goes on naming the call, and nothing here may ring for that again. */
export const noteTheDecline = (store: SharedPrefsStorageService, callId: string): Promise<void> =>
  store.setStringValue(declinedKey, JSON.stringify({ at: Date.now(), callId }));

export function wasDeclinedHere(store: SharedPrefsStorageService, callId: string): boolean {
  const declined = readObject(readJson(store.getStringValue(declinedKey)));
  return declined?.callId === callId && ago(readInt(declined.at) ?? 0) <= staysDeclinedFor;
}

/** A store that fails must not keep a phone from ringing, or from falling silent. */
const write = (store: SharedPrefsStorageService, callId: string, ring: string) =>
  Promise.allSettled([store.setStringValue(callIdKey, callId), store.setStringValue(ringKey, ring)]);
