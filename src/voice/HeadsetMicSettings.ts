/*
 * Keeps two things in the preferences: the wish to speak into a Bluetooth headset, and what came
 * of trying each headset, as one JSON object from headset key to result. Reading builds a new map
 * each time; remembering reads all of it, replaces one entry and writes the whole back.
 */
import { readJson, readObject } from '../host/readers.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { headsetKey } from './AudioOutputOption.ts';
import { HeadsetMicCheckResult } from './HeadsetMicCheckResult.ts';

const wantedKey = 'audio_headset_mic_for_bluetooth';
const checksKey = 'audio_headset_mic_checks_v1';

/** Whether the person wants to speak into a Bluetooth headset, and how each headset did when it was tried. */
export const HeadsetMicSettings = {
  isWanted: (store: SharedPrefsStorageService): boolean => store.getBoolValue(wantedKey),

  setWanted: (store: SharedPrefsStorageService, isWanted: boolean): Promise<void> =>
    store.setBoolValue(wantedKey, isWanted),

  checks(store: SharedPrefsStorageService): Map<string, HeadsetMicCheckResult> {
    const checks = new Map<string, HeadsetMicCheckResult>();
    for (const [headset, value] of Object.entries(
      readObject(readJson(store.getStringValue(checksKey))) ?? {},
    )) {
      const result = HeadsetMicCheckResult.fromJson(value);
      // What is no result at all is left out, and the other headsets keep theirs.
      if (result) checks.set(headset, result);
    }
    return checks;
  },

  async remember(
    store: SharedPrefsStorageService,
    headset: string,
    result: HeadsetMicCheckResult,
  ): Promise<void> {
    // Stored under headsetKey(headset), so a lookup in checks needs that same key.
    const checks = HeadsetMicSettings.checks(store).set(headsetKey(headset), result);
    const json = [...checks].map(([key, check]) => [key, HeadsetMicCheckResult.toJson(check)]);
    await store.setStringValue(checksKey, JSON.stringify(Object.fromEntries(json)));
  },
};
