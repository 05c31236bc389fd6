import { endWith, map, type Observable } from 'rxjs';
import { hostLink } from '../HostLink.ts';

const locked: Observable<boolean> = hostLink.events('corvane/keyguard_events').pipe(
  map((event) => event === true),
  endWith(false),
);

/** Whether the phone is locked. A browser can't know and counts as not locked. */
export const keyguardChannel = {
  async isLocked(): Promise<boolean> {
    return (await hostLink.call('corvane/keyguard', 'isLocked')) === true;
  },

  /** Every change from now on; a last false when the phone stops telling. */
  locked,
};
