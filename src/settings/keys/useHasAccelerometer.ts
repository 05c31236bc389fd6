/*
 * Tells whether the device has an accelerometer, first from the stored answer and then from the
 * device itself.
 */
import { useEffect, useState } from 'react';
import { SensorInfo } from '../../host/channels/SensorInfo.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

const storedKey = 'shake_sensor_learned';

/** True until the device has once said that it has none. */
export function useHasAccelerometer(): boolean {
  // The -1 stands for nothing stored, so only a stored 0 starts as false.
  const [hasOne, setHasOne] = useState(() => prefs().getIntValue(storedKey, -1) !== 0);
  useEffect(() => {
    const store = prefs();
    void SensorInfo.hasAccelerometer().then((answer) => {
      // Null is no answer: what is shown and what is stored both stay.
      if (answer === null) return;
      setHasOne(answer);
      return store.setIntValue(storedKey, Number(answer));
    });
  }, []);
  return hasOne;
}
