import { BehaviorSubject } from 'rxjs';

/** Says that the own name, words or picture may have changed, here or on the server. Who shows them reads anew. */
export const OwnProfileSignal = {
  revision: new BehaviorSubject(0),

  changed(): void {
    OwnProfileSignal.revision.next(OwnProfileSignal.revision.value + 1);
  },
};
