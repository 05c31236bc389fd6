import { HeadsetTest } from '../runs/HeadsetTest.ts';

/** "3. Talk five times", as the list of tests counts. */
export const numberedTitle = (test: HeadsetTest): string =>
  `${HeadsetTest.numberOf(test)}. ${HeadsetTest.title(test)}`;
