import { Subject } from 'rxjs';

const remembered = 200;
/** The oldest first. */
const stopped = new Set<string>();

/** The notices that an operator has ended while the app ran, by their unique ids. */
export const ANoticeThatWasStopped = {
  latest: new Subject<string>(),

  heard(uniqueId: string): void {
    const id = uniqueId.trim();
    if (!id) return;
    stopped.delete(id);
    stopped.add(id);
    for (const old of [...stopped].slice(0, -remembered)) stopped.delete(old);
    ANoticeThatWasStopped.latest.next(id);
  },

  wasStopped: (uniqueId: string): boolean => stopped.has(uniqueId.trim()),
};
