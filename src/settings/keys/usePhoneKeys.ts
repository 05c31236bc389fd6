/*
 * Gives the key codes to choose from. In the Android host it starts with the stored list and then
 * swaps in the result of learn(), which also stores a new answer for next time; elsewhere it is
 * the space bar alone.
 */
import { useEffect, useState } from 'react';
import { DeviceKeys } from '../../host/channels/DeviceKeys.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { spaceBar } from '../../keys/keyboardKeys.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

const storedKey = 'phone_keys_learned';
const volumeKeys = [24, 25];

/** The keys that can be chosen from a list: those of last time, until the phone has answered. */
export function usePhoneKeys(): readonly number[] {
  const [keys, setKeys] = useState(() => (inAndroidHost ? learnedBefore() : [spaceBar.keyCode]));
  useEffect(() => {
    if (inAndroidHost) void learn().then(setKeys);
  }, []);
  return keys;
}

function learnedBefore(): number[] {
  return prefs().getStringValue(storedKey)?.match(/\d+/g)?.map(Number) ?? volumeKeys;
}

/**
 * Keeps the codes marked as there: 24 true, 25 false and 27 true are stored as "24,27", which
 * learnedBefore() reads back as numbers. No answer leaves the store alone, and an answer without a
 * single key present gives the volume keys.
 */
async function learn(): Promise<number[]> {
  const told = await DeviceKeys.deviceHasKeys();
  if (!told) return learnedBefore();
  const found = [...told].flatMap(([code, isThere]) => (isThere ? code : []));
  const keys = found.length > 0 ? found : volumeKeys;
  void prefs().setStringValue(storedKey, keys.join(','));
  return keys;
}
