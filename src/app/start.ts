import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { keepTheAppOffline } from './keepTheAppOffline.ts';

export const app: SubjectStart = {
  later: { offline: keepTheAppOffline },
};
