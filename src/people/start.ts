import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
import { PeerProfileCache } from './PeerProfileCache.ts';

export const people: SubjectStart = {
  accountCame: { directory: () => notBuiltYet('people') },

  forget: ({ wasInForce }) => wasInForce && PeerProfileCache.instance.clear(),
};
