import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { isOnACallOrAnSos } from '../calls/isOnACallOrAnSos.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { keepTheAppOffline } from './keepTheAppOffline.ts';

export const app: SubjectStart = {
  atStart: {
    livingWindow({ running }) {
      const window = LivingWindow.instance;
      const isFree = window.runs;
      window.runs = () => {
        if (!ActiveCallGuard.instance.canStartCall) return 'call';
        return isOnACallOrAnSos() ? 'sos' : null;
      };
      running.add(() => {
        window.runs = isFree;
      });
    },
  },
  later: { offline: keepTheAppOffline },
};
