import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { resumeUnsent } from './composer/resumeUnsent.ts';

export const conversation: SubjectStart = {
  accountCame: { unsentWords: resumeUnsent },
};
