/*
 * While the shell runs, lets turnOf decide what LivingWindow answers and what pageThatAsks lets
 * come; the end of running restores the earlier functions. Once an account has settled,
 * keepTheAppOffline has its turn.
 */
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { turnOf } from '../calls/interruptions/turnOf.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { keepTheAppOffline } from './keepTheAppOffline.ts';
import { pageThatAsks } from './routeGuard.ts';

export const app: SubjectStart = {
  atStart: {
    livingWindow({ running }) {
      const window = LivingWindow.instance;
      const isFree = window.runs;
      window.runs = () => {
        if (turnOf('otherWindow') === 'now') return null;
        // Reached only when another window must wait; a call that bars a new one is named before
        // an SOS.
        return ActiveCallGuard.instance.canStartCall ? 'sos' : 'call';
      };
      running.add(() => {
        window.runs = isFree;
      });
    },
    pageThatAsks({ running }) {
      const { mayCome } = pageThatAsks;
      pageThatAsks.mayCome = (which) => turnOf(which) === 'now';
      running.add(() => {
        pageThatAsks.mayCome = mayCome;
      });
    },
  },
  accountSettled: { offline: keepTheAppOffline },
};
