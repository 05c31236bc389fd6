import { firstValueFrom, map, of, timeout } from 'rxjs';
import { hostLink, whatItSaid } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { readBool } from '../readers.ts';
import { deviceMotions } from './deviceMotions.ts';

const sensorAnswersWithin = 3000;

export const SensorInfo = {
  /** A phone knows, but may not have told yet: then it is null. A browser can only be listened to. */
  async hasAccelerometer(): Promise<boolean | null> {
    if (inAndroidHost) return readBool(whatItSaid(await hostLink.call('sensor_info', 'hasAccelerometer')));
    const isFelt = deviceMotions.pipe(
      map(({ raw }) => raw !== null),
      timeout({ first: sensorAnswersWithin, with: () => of(false) }),
    );
    return firstValueFrom(isFelt, { defaultValue: false });
  },
};
