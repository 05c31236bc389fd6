import { firstValueFrom, map, of, timeout } from 'rxjs';
import { hostLink } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { deviceMotions } from './deviceMotions.ts';

const sensorAnswersWithin = 3000;

export const SensorInfo = {
  /** A phone knows. A browser can only be listened to. */
  async hasAccelerometer(): Promise<boolean> {
    if (inAndroidHost) return (await hostLink.call('sensor_info', 'hasAccelerometer')) === true;
    const isFelt = deviceMotions.pipe(
      map(({ raw }) => raw !== null),
      timeout({ first: sensorAnswersWithin, with: () => of(false) }),
    );
    return firstValueFrom(isFelt, { defaultValue: false });
  },
};
