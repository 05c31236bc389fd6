import { endWith, map, type Observable } from 'rxjs';
import { hostLink, saidYes } from '../HostLink.ts';

const locked: Observable<boolean> = hostLink.events('corvane/keyguard_events').pipe(
  map((event) => event === true),
  endWith(false),
);

/** Whether the phone is locked. A browser can't know and counts as not locked. */
export const keyguardChannel = {
  /** Null while a phone is late to tell. */
  async isLocked(): Promise<boolean | null> {
    const answer = await hostLink.call('corvane/keyguard', 'isLocked');
    return answer.kind === 'noAnswerYet' ? null : saidYes(answer);
  },

  /** Every change from now on; a last false when the phone stops telling. */
  locked,
};
