import { Subject } from 'rxjs';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { perVisit } from '../account/visit/perVisit.ts';

const remembered = 200;
/** The oldest first. Another server has other notices under the same ids. */
const stoppedOf = perVisit(() => new Set<string>());
const stopped = () => stoppedOf(AccountVisit.current.value);

/** The notices that an operator has ended while the app ran, by their unique ids. */
export const ANoticeThatWasStopped = {
  latest: new Subject<string>(),

  heard(uniqueId: string): void {
    const id = uniqueId.trim();
    if (!id) return;
    const ids = stopped();
    ids.delete(id);
    ids.add(id);
    for (const old of [...ids].slice(0, -remembered)) ids.delete(old);
    ANoticeThatWasStopped.latest.next(id);
  },

  wasStopped: (uniqueId: string): boolean => stopped().has(uniqueId.trim()),
};
