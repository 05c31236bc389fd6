import { Counter } from '../../Counter.ts';

/** Says that the own name, words or picture may have changed, here or on the server. Who shows them reads anew. */
export const OwnProfileSignal = {
  revision: new Counter(),

  changed(): void {
    OwnProfileSignal.revision.countUp();
  },
};
