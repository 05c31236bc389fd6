import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { HeadsetMicForATest } from './longer/HeadsetMicForATest.ts';

export const headset: SubjectStart = {
  later: {
    // The app may have been closed in the middle of a test.
    headsetMicrophone: () => HeadsetMicForATest.putBack(),
  },
};
